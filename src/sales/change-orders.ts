import { logAdmin } from '../business/audit'
import { billedBefore } from '../business/billed-before'
import { supa } from '../core/client'
import { uuid } from '../core/device/ids'
import { openDialog } from '../core/dialog'
import { explain } from '../core/failure'
import { money } from '../core/format'
import { toast } from '../core/toast'
import { tellOfDraft } from '../shell/drafts'

interface ChangeOrder {
  id: string
  title?: string | null
  amount?: number | null
}

/**
 * Makes a draft invoice of what is left to bill of priced extra work, or of all of it once more. Whoever lists change orders reads them
 * again when it is `ok`.
 */
export async function billChangeOrder(
  order: ChangeOrder | null | undefined,
  business: string | null | undefined,
): Promise<{ ok: boolean; number?: string }> {
  if (!order || !business) return { ok: false }
  if (!(Number(order.amount) > 0)) {
    toast('Add a price to this change order before you can bill it.')
    return { ok: false }
  }
  const p_invoice = uuid()
  let number = ''
  const before = await billedBefore('change_order', order.id)
  const { offered } = before
  const named = `change order "${order.title || 'extra work'}"`
  const made = await openDialog({
    ...before,
    title:
      offered === 0
        ? `Bill ${named} once more?`
        : `Create a draft invoice for ${named}${offered ? ` — ${money(offered)}` : ''}?`,
    okText: 'Continue',
    async save(values) {
      const p_beyond = before.isBeyond(values)
      const { data, error } = await supa.rpc('bill_change_order', { p_change_order: order.id, p_invoice, p_beyond })
      if (error) return `Couldn't create the invoice: ${explain(error.message)}`
      number = data.number
    },
  })
  if (!made) return { ok: false }
  const amount = before.isBeyond(made) ? order.amount : offered
  logAdmin('bill_change_order', 'change_order', order.id, `${order.title || 'Change order'} → ${number}`, { amount })
  window.__reloadInvoices?.()
  tellOfDraft(`Draft invoice ${number} created ✓ — review & send it from Invoices.`, p_invoice)
  return { ok: true, number }
}
