import { Failure, type FunctionCall } from './function'

type Costly = 'emails' | 'texts' | 'questions'

/** Counts what costs the platform something, for a business. New ones have few a day, and those that have used theirs up hear when there are more. */
export async function keepAllowance(
  { sender, context }: Pick<FunctionCall, 'sender' | 'context'>,
  what: Costly,
  business: string,
): Promise<void> {
  const { rows } = await context.database.query<{ most: number | null; trusted: boolean }>(
    'select wf.spend($1, $2, $3) as most, wf.trust($1) = 1 as trusted',
    [business, what, sender.isCrowd ? null : sender.address],
  )
  const { most, trusted } = rows[0]!
  if (most === null) return
  throw new Failure(whyNot(what, most, trusted))
}

function whyNot(what: Costly, most: number, trusted: boolean): string {
  const later = 'it is more with each hour and each paid invoice.'
  if (what === 'questions') {
    return trusted
      ? 'That was a lot in one day. Go on tomorrow.'
      : `That was a lot for a new business. Go on a little later: ${later}`
  }
  return trusted
    ? `Your business has sent ${most} ${what} within a day, which is the most. Send the rest tomorrow.`
    : `Your business can send ${most} ${what} a day for now. Send the rest a little later: ${later}`
}
