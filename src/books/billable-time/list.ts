/*
 * Shows unbilled hours by project and unbilled materials by customer, a checkbox on each row, and
 * leads from there to createInvoice. The view reads both, draws them as two lists and lets recalc
 * fill in rates and sums. The ticks are kept nowhere but in the checkboxes, so a row's data-id has
 * to equal the key or id by which selection.ts looks for it.
 */
import { fmtHrs } from '../../business/hours'
import { money } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { formPage } from '../../core/lists/form-page'
import { grouped } from '../../core/lists/grouped'
import { publish, WF } from '../../core/namespace'
import { $, say, setBadge } from '../../core/page'
import { view } from '../../core/view'
import { createInvoice } from './create'
import { readUnbilled } from './reading'
import { recalc, type Work } from './selection'
import { startTaxes } from './taxes'
import { byCustomer, HELD, type Labour, labourIn, type Material } from './work'

declare module '../../core/namespace' {
  interface Namespace {
    initBillTime?: typeof initBillTime
  }
}

declare global {
  interface Window {
    /** Shows the page with the number, customer and taxes of the invoice for hours. */
    __billDetailsReveal?: () => void
  }
}

const UNREAD =
  'Unbilled time and rates could not be loaded, so nothing is shown and invoicing is disabled. Reload to try again.'

/** What can be billed to customers, to be ticked and put on an invoice. */
const work = view<Work>({
  id: 'view-billtime',
  // The labour rows are worked out once here, so drawing, sums and invoice share the same keys and
  // order.
  async read(business) {
    startTaxes(business)
    const unbilled = await readUnbilled(business)
    return { ...unbilled, labour: labourIn(unbilled) }
  },
  draw(all) {
    draw($('bt-list'), html`${[...grouped(all.labour, ({ time }) => time.job_id)].map(([, rows]) => project(rows))}`)
    draw($('bt-exp-list'), html`${byCustomer(all.materials).map(([name, materials]) => customer(name, materials))}`)
    $('bt-empty')!.hidden = all.labour.length > 0
    $('bt-exp-empty')!.hidden = all.materials.length > 0
    $<HTMLButtonElement>('bt-create')!.disabled = false
    // Counts what is drawn ticked: 5 rows of hours, 2 of them held, and 3 materials make 6.
    setBadge('badge-billtime', all.labour.filter(({ time }) => !time.held).length + all.materials.length)
    // Has to come after the lists are drawn: it looks up the row of each labour entry by its key
    // and would throw where there is none.
    recalc(all)
  },
  blank() {
    for (const list of ['bt-list', 'bt-exp-list']) $(list)!.replaceChildren()
    $<HTMLButtonElement>('bt-create')!.disabled = true
    say('bt-msg', UNREAD, 'err')
  },
  wire(element) {
    WF.mountCustomerPicker?.($<HTMLInputElement>('bt-customer'), {
      owner: () => work.business,
      onSelect: (customer) => startTaxes(work.business, customer),
    })
    const details = formPage({
      formId: $('bt-details')!,
      label: '🧾 Invoice details',
      backLabel: 'Back to hours',
      btnClass: 'btn quiet',
    })!
    details.addBtn.id = 'bt-details-btn'
    window.__billDetailsReveal = details.open
    // The fields can change while nothing has been read, and then there is nothing to add up.
    const follow = () => work.data && recalc(work.data)
    // Change events bubble up to the view, so this one listener also covers checkboxes that are
    // drawn later. The rate has its own listener below, to follow the typing.
    element.addEventListener('change', follow)
    $('bt-rate')!.addEventListener('input', follow)
    $('bt-create')!.addEventListener('click', () => createInvoice(work))
  },
})

const initBillTime = ({ id }: { id: string }) => work.open(id)

/**
 * Rate and amount are left open, since they depend on the rate field: recalc writes them. The
 * heading has no data-id and so never counts as a row. Its hours are those of the whole group,
 * ticked or not: 3 and 4.5 give 7.5.
 */
function project(rows: Labour[]): Markup {
  const { time, jobName } = rows[0]!
  const hours = rows.reduce((sum, row) => sum + row.time.hours, 0)
  return html`<tr class="bt-grp"><td colspan="4"><i data-ic=doc></i> <b data-no-tr>${time.job_id ? jobName || 'Project' : '(No project)'}</b> · ${fmtHrs(hours)} h</td></tr>
    ${rows.map(
      ({ key, name, time }) => html`<tr data-id="${key}">
        <td><label class="tick"><input type="checkbox"${!time.held && html` checked`} aria-label="Bill ${name}"></label></td>
        <td class="ac-title"><b data-no-tr>${name}</b><small class="rate"></small>${time.held && html`<small>${HELD[time.held]}</small>`}</td>
        <td class="num" data-label="Unbilled hrs">${fmtHrs(time.hours)}</td>
        <td class="num amount" data-label="At bill rate">—</td>
      </tr>`,
    )}`
}

/**
 * A price doesn't depend on the rate field, so these rows are complete as drawn.
 */
function customer(name: string, materials: Material[]): Markup {
  const total = materials.reduce((sum, { price }) => sum + price, 0)
  return html`<tr class="bt-grp"><td colspan="4"><i data-ic=user></i> <b data-no-tr>${name || '(No customer)'}</b> · ${money(total)}</td></tr>
    ${materials.map(
      ({ id, vendor, customer_name, price }) => html`<tr data-id="${id}">
        <td><label class="tick"><input type="checkbox" checked aria-label="Bill ${vendor || 'supply'}"></label></td>
        <td class="ac-title"><b data-no-tr>${vendor || '—'}</b></td>
        <td data-label="Customer" data-no-tr>${customer_name || '—'}</td>
        <td class="num" data-label="Amount">${money(price)}</td>
      </tr>`,
    )}`
}

publish({ initBillTime })
