import type { Caller } from '../database'
import { Refusal } from '../http'

// The first entry that the code of an error begins with decides; what isn't listed is the request's fault.
const STATUSES: [string, number][] = [
  ['08', 503],
  ['09', 500],
  ['0L', 403],
  ['0P', 403],
  ['23503', 409],
  ['23505', 409],
  ['25006', 405],
  ['25', 500],
  ['28', 403],
  ['2D', 500],
  ['38', 500],
  ['39', 500],
  ['3B', 500],
  ['40', 500],
  ['42883', 404],
  ['42P01', 404],
  ['42P17', 500],
  ['53', 503],
  ['54', 500],
  ['55', 500],
  ['57P', 503],
  ['57', 500],
  ['58', 500],
  ['F0', 500],
  ['HV', 500],
  ['P0001', 400],
  ['P0', 500],
  ['XX', 500],
]

const LOST =
  /^(08...|57P..|53300|ECONNREFUSED|ECONNRESET|ETIMEDOUT|EHOSTUNREACH|ENETUNREACH|ENOTFOUND|EAI_AGAIN|EPIPE)$/

/** Whether the database is down or out of reach, which passes. */
export function isUnreachable(error: unknown): boolean {
  const { code = '', message = '' } = (error ?? {}) as { code?: string; message?: string }
  return (
    LOST.test(code) ||
    /^(Connection terminated|Cannot use a pool after|Client has encountered|timeout exceeded|PGlite is closed)/.test(
      message,
    )
  )
}

/** What the database says in words of its own craft. */
const SAID: Record<string, string> = {
  '54000': 'A text in this is too long to be saved. Shorten it, then try again.',
  '57014': 'This took too long, so it was stopped and nothing was saved. Try it in smaller parts.',
}

/** What the database refused, with the status that goes with its code. Anything else is a fault of ours. */
export function refusalOf(error: unknown, caller: Caller): unknown {
  const { code, message, detail, hint } = error as Record<string, string | undefined>
  // Faults of the connection have codes of letters alone.
  if (error instanceof Refusal || !/^(?=.*\d)[0-9A-Z]{5}$/.test(code ?? '')) return error
  const status =
    code === '42501'
      ? caller.role === 'anon'
        ? 401
        : 403
      : (STATUSES.find(([start]) => code!.startsWith(start))?.[1] ?? 400)
  return new Refusal(status, {
    code: code!,
    message: SAID[code!] ?? message ?? '',
    details: detail ?? null,
    hint: hint ?? null,
  })
}
