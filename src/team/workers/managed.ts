/*
 * Opens a dialog for a crew member without a login, stores them through a database procedure and
 * reloads the team once they are added.
 */
import { LEVELS, TRADES } from '../../business/constants'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { currencySign } from '../../core/format'
import { lacksProcedure } from '../../core/missing-column'
import { say } from '../../core/page'
import { callNew } from '../../core/save-new'
import { element, load, manager } from '../manager'

/** Adds somebody who will never sign in. */
export async function addManagedWorker(): Promise<void> {
  // Taken before the dialog opens, so the person goes to the business that was current then.
  const { business } = manager
  const optional = (choices: string[]) => [{ value: '', label: '— optional —' }, ...choices]
  const values = await openDialog({
    title: '➕ Add crew member (no app)',
    note: "They won't log in — you'll track their hours from the office. You can invite them to the app later.",
    okText: 'Add crew member',
    fields: [
      { name: 'name', label: 'Full name', required: true },
      { name: 'trade', label: 'Trade', type: 'select', options: optional(TRADES) },
      { name: 'level', label: 'Level', type: 'select', options: optional(LEVELS) },
      { name: 'rate', label: `Pay rate (${currencySign().trim()}/hr)`, type: 'number', placeholder: 'e.g. 30' },
    ],
    // An empty rate passes, because Number('') is 0; -5 is turned down.
    validate: ({ rate }) => Number(rate) < 0 && 'Pay rate must be a positive number.',
    // What it returns is the text of a failure, or null when all went well. A blank rate is stored
    // as null, not as 0, and a trade or level left open as null, too.
    async save({ name, trade, level, rate }) {
      const person = {
        p_full_name: name.trim(),
        p_pay_rate: rate.trim() ? Number(rate) : null,
        p_pay_type: 'Hourly',
        p_trade: trade || null,
        p_level: level || null,
        p_employer: business,
      }
      const { error } = await callNew('profiles', person, (p_id) =>
        supa.rpc('employer_add_managed_worker', { ...person, p_id }),
      )
      // Asked first, because the general message below would hide that the procedure itself is
      // absent.
      if (error && lacksProcedure(error)) return 'This needs the latest database update first.'
      return error && `Couldn't add crew member: ${explain(error.message)}`
    },
  })
  // Without values nobody was added, so there is nothing to announce or reload.
  if (!values) return
  say(element('inviteMsg'), `${values.name.trim()} added ✓`, 'ok')
  await load()
}
