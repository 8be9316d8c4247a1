/*
 * Turns an estimate into invoices, either one option as a whole or a percentage at a time. Both
 * ways ask in a dialog whose `save` links the customer first and then calls a database function,
 * sending an invoice id made beforehand and what the person saw. Afterwards the invoice views are
 * refreshed and the person is told of the new invoice.
 */
import { logAudit } from '../../business/audit'
import { otherInvoices } from '../../business/billed-before'
import { custIdFor } from '../../business/customers/customers'
import { agreedPrice } from '../../business/estimate-options'
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { money } from '../../core/format'
import { answered } from '../../core/has-arrived'
import { money2 } from '../../core/money'
import { $ } from '../../core/page'
import { toast } from '../../core/toast'
import { tellOfDraft } from '../../shell/drafts'
import { askOption, labelAt, optionAt } from './choose-option'
import type { WholeEstimate } from './estimate'

/** Makes an invoice of one option, less what was billed of it. False when the person thinks better of it. */
export async function convert(estimate: WholeEstimate): Promise<boolean> {
  const { id, number } = estimate
  const p_option = await askOption(estimate, {
    title: 'Invoice which option?',
    note: 'This estimate has multiple options — pick the one to invoice.',
  })
  // Only null counts as backing out, so a falsy choice such as 0 would still go on.
  if (p_option === null) return false
  const p_invoice = uuid()
  let invoice = ''
  const made = await openDialog({
    title: `Create an invoice from ${number} (${labelAt(estimate, p_option)})?`,
    note: await otherInvoices(estimate.job_id),
    okText: 'Continue',
    async save() {
      // Done inside `save`, so whoever closes the dialog without confirming leaves the estimate's
      // customer untouched.
      await linkCustomer(estimate)
      const p_seen = optionAt(estimate, p_option)
      const { data, error } = await supa.rpc('convert_estimate', { p_estimate: id, p_option, p_invoice, p_seen })
      if (error) return `Couldn't create invoice: ${explain(error.message)}`
      invoice = data.number
    },
  })
  if (!made) return false
  logAudit('estimate', 'convert_estimate', id, number)
  tellInvoices()
  tellOfDraft(`Invoice ${invoice} created ✓`, p_invoice)
  return true
}

/** Bills a part of what the estimate comes to now. The estimate stays open for the rest. */
export async function billDeposit(estimate: WholeEstimate): Promise<boolean> {
  const total = agreedPrice(estimate)
  const billed = money2(estimate.deposit_billed)
  const left = money2(total - billed)
  // Has to come before `most` is worked out, which divides by the total.
  if (total <= 0) {
    toast('This estimate has no amount to bill a deposit on.')
    return false
  }
  // Half a cent or less counts as nothing, and so does a rest below zero.
  if (left <= 0.005) {
    toast(
      `You've already billed ${money(billed)} of the ${money(total)} total — nothing left to deposit. Convert the estimate to bill the balance.`,
    )
    return false
  }
  const facts = [`Estimate ${estimate.number}`, `${money(total)} total`]
  if (billed > 0) facts.push(`${money(billed)} already billed`, `${money(left)} left`)
  // The first deposit suggests the estimate's own percentage, or 50 without one. Later ones start
  // blank, with the highest percentage as the placeholder.
  const value = billed > 0 ? '' : (estimate.deposit_pct ?? 50)
  const others = await otherInvoices(estimate.job_id)
  const asked = `${facts.join(' · ')}. Bill a percentage now; the rest stays on the estimate for later.`
  // Rounded down to hundredths of a percent: with 200 left of 300 it gives 66.66, as 66.67 would
  // come to 200.01.
  const most = Math.floor((left / total) * 10_000) / 100
  const p_invoice = uuid()
  let made: { number: string; amount: number; remaining: number | null } = { number: '', amount: 0, remaining: null }
  const entered = await openDialog({
    title: '💰 Bill a deposit / progress payment',
    note: [asked, others].filter(Boolean).join('\n\n'),
    fields: [
      {
        name: 'pct',
        label: '% of the total to bill now',
        type: 'number',
        max: 100,
        value,
        placeholder: `up to ${most}`,
      },
    ],
    okText: 'Create deposit invoice',
    validate: ({ pct }) => depositFault(Number(pct), total, left),
    async save({ pct }) {
      await linkCustomer(estimate)
      // At most two decimals are sent, so 12.346 goes out as 12.35.
      const p_pct = Math.round(Number(pct) * 100) / 100
      const deposit = { p_estimate: estimate.id, p_pct, p_invoice, p_shown: total }
      const { data, error } = await answered(() => supa.rpc('bill_estimate_deposit', deposit))
      if (error) return `Couldn't create the deposit invoice: ${explain(error.message)}`
      made = data
    },
  })
  if (!entered) return false
  tellInvoices()
  const { number, amount, remaining } = made
  // What left nothing is the estimate's own invoice.
  const rest =
    remaining === null
      ? ''
      : ` The estimate stays open; convert it later to bill the balance (${money(remaining)} left).`
  tellOfDraft(
    `Deposit invoice ${number} for ${money(amount)} created ✓ — review & send it from Invoices.${rest}`,
    p_invoice,
  )
  return true
}

/** Two halves of an odd amount are a cent more than the whole. */
function depositFault(pct: number, total: number, left: number): string | null {
  if (!(pct > 0 && pct <= 100)) return 'Enter a percent between 1 and 100.'
  // After 50.01 of 100.01 is billed, 50.00 is left. A second 50.01 stays below 50.015 and passes;
  // 50.02 would be refused.
  return money2((total * pct) / 100) > left + 0.015
    ? `That's more than the ${money(left)} left on this estimate.`
    : null
}

/** The invoice names the estimate's customer. An estimate that only says a name finds them by it, once. */
async function linkCustomer(estimate: WholeEstimate): Promise<void> {
  if (estimate.customer_id) return
  const customer_id = await custIdFor(estimate.owner, estimate.customer_name, null, estimate.created_at, estimate.id)
  // Without a match the estimate stays unlinked and the billing goes on.
  if (!customer_id) return
  // The filter on null keeps a link that was stored in the meantime from being overwritten.
  await supa.from('estimates').update({ customer_id }).eq('id', estimate.id).is('customer_id', null)
  // Kept on the object in hand too, so another try of `save` returns at the first check.
  estimate.customer_id = customer_id
}

/** The list of invoices and the number that their form shows are older than this. */
function tellInvoices(): void {
  // Both calls are optional, so a page without the list or the form skips them.
  window.__reloadInvoices?.()
  $<HTMLElement & { _applyInvDefaults?: () => void }>('inv-builder')?._applyInvDefaults?.()
}
