import { Failure, type FunctionCall } from './function'

/** Counts a message that goes out for a business. New ones have few a day, and those that have used theirs up hear when there are more. */
export async function keepAllowance(
  { sender, context }: Pick<FunctionCall, 'sender' | 'context'>,
  what: 'emails' | 'texts',
  business: string,
): Promise<void> {
  const { rows } = await context.database.query<{ most: number | null; trusted: boolean }>(
    'select wf.spend($1, $2, $3) as most, wf.trust($1) = 1 as trusted',
    [business, what, sender.isCrowd ? null : sender.address],
  )
  const { most, trusted } = rows[0]!
  if (most === null) return
  throw new Failure(
    trusted
      ? `Your business has sent ${most} ${what} within a day, which is the most. Send the rest tomorrow.`
      : `Your business can send ${most} ${what} a day for now. Send the rest a little later: it is more with each hour and each paid invoice.`,
  )
}
