/*
 * Bills the unbilled rest of a change order: it checks the price, asks in a dialog and lets a
 * database function make the invoice. Only after that succeeds does it log the action, reload the
 * invoices and point to the draft.
 */
import { logAdmin } from '../business/audit'
import { otherInvoices } from '../business/billed-before'
import { supa } from '../core/client'
import { uuid } from '../core/device/ids'
import { openDialog } from '../core/dialog'
import { explain } from '../core/failure'
import { money } from '../core/format'
import { money2 } from '../core/money'
import { toast } from '../core/toast'
import { tellOfDraft } from '../shell/drafts'

interface ChangeOrder {
  id: string
  job_id?: string | null
  title?: string | null
  amount?: number | null
  billed_amount?: number | null
}

/**
 * Makes a draft invoice of what of priced extra work is on none yet. Whoever lists change orders reads them again when it is `ok`.
 */
export async function billChangeOrder(
  order: ChangeOrder | null | undefined,
  business: string | null | undefined,
): Promise<{ ok: boolean; number?: string }> {
  if (!order || !business) return { ok: false }
  // Put this way round, the test also turns away a missing price, since `NaN > 0` is false.
  if (!(Number(order.amount) > 0)) {
    toast('Add a price to this change order before you can bill it.')
    return { ok: false }
  }
  // Made once, outside `save`, so another try from the same dialog sends the same id.
  const p_invoice = uuid()
  let number = ''
  // Of 1000 with 400 billed, 600 is shown, sent along as `p_shown` and logged.
  const amount = money2(Number(order.amount) - Number(order.billed_amount ?? 0))
  const made = await openDialog({
    title: `Create a draft invoice for change order "${order.title || 'extra work'}" — ${money(amount)}?`,
    note: ['Taxes come on top.', await otherInvoices(order.job_id)].filter(Boolean).join('\n'),
    okText: 'Continue',
    async save() {
      const { data, error } = await supa.rpc('bill_change_order', {
        p_change_order: order.id,
        p_invoice,
        p_shown: amount,
      })
      // The failure is returned as text, and `number` is set only without one.
      if (error) return `Couldn't create the invoice: ${explain(error.message)}`
      number = data.number
    },
  })
  if (!made) return { ok: false }
  logAdmin('bill_change_order', 'change_order', order.id, `${order.title || 'Change order'} → ${number}`, { amount })
  window.__reloadInvoices?.()
  tellOfDraft(`Draft invoice ${number} created ✓ — review & send it from Invoices.`, p_invoice)
  return { ok: true, number }
}
