import { openDialog } from '../core/dialog'
import { fmtDate, today10 } from '../core/format'

/** Asks on which day something counts that is from before the books were locked. Null when the person thinks better of it. */
export async function askOpenDay(what: string, locked: string): Promise<string | null> {
  const entered = await openDialog({
    title: `${what} from before the books were locked`,
    note: `The books are locked up to ${fmtDate(locked)}, so this counts on a later day.`,
    fields: [{ name: 'day', label: 'Count it on', type: 'date', value: today10(), required: true }],
    okText: 'Approve',
    validate: ({ day }) => day <= locked && `Choose a day after ${fmtDate(locked)}.`,
  })
  return entered?.day ?? null
}
