import { LEVELS, TRADES } from '../../business/constants'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { lacksProcedure } from '../../core/missing-column'
import { say } from '../../core/page'
import { toast } from '../../core/toast'
import { element, load, manager } from '../manager'

/** Adds somebody who will never sign in. */
export async function addManagedWorker(): Promise<void> {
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
      { name: 'rate', label: 'Pay rate ($/hr)', placeholder: 'e.g. 30' },
    ],
    validate: ({ rate }) => !(Number(rate) >= 0) && 'Pay rate must be a positive number.',
  })
  if (!values) return
  const { error } = await supa.rpc('employer_add_managed_worker', {
    p_full_name: values.name.trim(),
    p_pay_rate: values.rate.trim() ? Number(values.rate) : null,
    p_pay_type: 'Hourly',
    p_trade: values.trade || null,
    p_level: values.level || null,
    p_employer: business,
  })
  if (!error) {
    say(element('inviteMsg'), `${values.name.trim()} added ✓`, 'ok')
    load()
  } else if (lacksProcedure(error)) toast('This needs the latest database update first.')
  else toast(`Couldn't add crew member: ${error.message}`)
}
