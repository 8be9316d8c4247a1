import { supa } from '../../core/client'
import { clearCode, storedCode } from './store'

// A partner's, a business's and a homeowner's code look alike: the first procedure that knows the code takes it.
const PROCEDURES = ['attach_referral', 'attach_client_referral', 'attach_homeowner_referral'] as const

/** Credits whoever sent this business. A code that nobody takes stays for the next sign-in; the way in never waits on an error. */
export async function attachReferral(): Promise<void> {
  const code = storedCode()
  if (!code || !supa) return
  try {
    const { taken } = await attachCode(code, 'app-signin')
    if (taken) clearCode()
  } catch {}
}

/** Answers which procedure took the code, or else what failed on the way. */
export async function attachCode(code: string, source: string) {
  let failure: string | undefined
  for (const taken of PROCEDURES) {
    const { data, error } = await supa.rpc(taken, { p_code: code, p_source: source })
    if (!error && data === true) return { taken }
    failure ??= error?.message
  }
  return { failure }
}
