/*
 * Shows the change orders of the open project as a filterable table with a row of totals above it,
 * and carries out what somebody does in a row. Reading the section also reads the business's rate
 * cards and sets a floor rate that the module shares, so it has to finish before the rows that
 * suggest a price are drawn. What a row offers follows from its status, signature and amount.
 * Approving, rejecting and linking write only while the stored order still waits for a decision,
 * and the rows that the update gives back tell whether it took hold.
 */
import { customerLink } from '../../../business/share/link'
import { supa } from '../../../core/client'
import { copyText } from '../../../core/copy'
import { openDialog } from '../../../core/dialog'
import { explain } from '../../../core/failure'
import { currencySign, figure, invMoney, money } from '../../../core/format'
import { hasChanged } from '../../../core/has-changed'
import { draw, html, type Markup } from '../../../core/html'
import { heldTable } from '../../../core/lists/held'
import { hasGoodNumbers } from '../../../core/number-fields'
import { $, hasView, randToken } from '../../../core/page'
import { toast } from '../../../core/toast'
import { run } from '../../../shell/areas'
import { readRates } from '../../rates/cards'
import { projects } from '../projects'
import { type ChangeOrder, COSTAT, floorOf, floorRateOf, isAgreed, offersOf, PENDING, pipelineOf } from './change-order'
import { current } from './current'
import { openFile } from './files'
import { anew, asksToDelete, readOf } from './records'
import { adds, section, typed } from './section'

/** An hour of work on the rate card, below which no request should be priced. */
let floorRate = 0

/**
 * A status that COSTAT doesn't know is shown by its own text in a plain pill, so a new one in the
 * database doesn't break the row.
 */
const labelOf = ({ status }: ChangeOrder) => COSTAT.get(status) ?? { label: status, pill: 'plain' }

const table = heldTable<ChangeOrder>({
  body: 'co-list',
  called: 'change orders',
  columns: [
    { head: 'Change order', text: ({ title }) => title, cell: titleCell, as: 'ac-title', sort: 'title' },
    { head: 'Amount', text: ({ amount }) => money(amount), cell: priceCell, as: 'num', sort: 'amount' },
    { head: 'Status', text: (order) => labelOf(order).label, cell: statusCell },
    { head: '', cell: actionsCell },
  ],
  search: 'Filter change orders…',
  empty: 'No change orders.',
})

/** Extra work on the open project: priced, agreed on and billed here. */
const orders = section<ChangeOrder>({
  id: 'jd-changes',
  list: 'co-list',
  unread: 'The change orders of this project could not be loaded.',
  // Orders and rates are asked for together, but the floor rate is set before the orders are
  // handed over, because titleCell reads it while it draws them. Rates that come back as null make
  // it 0, and then no row suggests a floor.
  async read(job) {
    const [all, rates] = await Promise.all([readOf('change_orders', job), readRates(projects.business)])
    floorRate = floorRateOf(rates)
    return all
  },
  draw(all) {
    // Without orders the line is drawn empty, so the totals of the project that was open before
    // don't stay behind.
    draw($('co-pipeline'), all.length ? pipeline(all) : html``)
  },
  table,
  respond: {
    open: anew('change_orders', (order) => run('_printChangeOrderDoc', order, projects.business, current()?.name)),
    // The path is on the button itself, since one order can have several photos.
    photo: (_order, { dataset }) => openFile(dataset.path!),
    price,
    use: takeFloor,
    approve,
    // The status is part of the condition, so an order that was approved while this page stood
    // open is not turned into a rejected one: the update then hits no row, and hasChanged is given
    // that empty result.
    reject: ({ id }) =>
      hasChanged(
        supa.from('change_orders').update({ status: 'rejected' }).eq('id', id).in('status', PENDING).select('id'),
      ),
    link,
    bill: anew('change_orders', bill),
    delete: asksToDelete('change_orders', 'change order', (order) =>
      isAgreed(order) ? `${order.title}. The contract value keeps its ${money(order.amount)}.` : order.title,
    ),
  },
  wire() {
    adds('co-form', () => orders, {
      table: 'change_orders',
      // A title is required, and null stands for nothing to add. An amount that is empty or no
      // number counts as 0, and the new order waits for the client at once, without the step of a
      // field request.
      entered: () => {
        const title = typed('co-title')
        return title ? { title, amount: Number(typed('co-amount')) || 0, status: 'pending_client' } : null
      },
      clear: ['co-title', 'co-amount'],
      line: 'co-msg',
      done: 'Change order added ✓',
    })
  },
})

/**
 * Three of the figures are sums of money, while those for pricing and billing are counts, which
 * turn to the overdue colour above 0. One order can be in two of them: signed but still
 * pending_client, with an amount of 50, it adds 50 to what awaits sign-off and 1 to what is not
 * yet billed.
 */
function pipeline(all: ChangeOrder[]): Markup {
  const { awaiting, approved, unpriced, unbilled, billed } = pipelineOf(all)
  const hint =
    "Approved / client-signed change orders that haven't been turned into an invoice yet — bill them so the extra work isn't lost."
  return html`<span class="pill unpaid">Awaiting sign-off: ${money(awaiting)}</span>
    <span class="pill paid">Approved (in contract): ${money(approved)}</span>
    <span class="pill ${unpriced > 0 && 'overdue'}">Needs pricing: ${unpriced}</span>
    <span class="pill ${unbilled > 0 && 'overdue'}" title="${hint}">Not yet billed: ${unbilled}</span>
    ${billed > 0 && html`<span class="pill paid"><span class="pic">✓ </span>Billed: ${money(billed)}</span>`}`
}

/**
 * The keys are the offers that offersOf gives, and each data-do is a key of respond above. A new
 * offer needs an entry in both.
 */
const BUTTONS = {
  link: html`<button type="button" class="mini" data-do="link">Client sign-link</button>`,
  approve: html`<button type="button" class="mini" data-do="approve">Approve</button>`,
  reject: html`<button type="button" class="mini" data-do="reject">Reject</button>`,
  bill: html`<button type="button" class="mini gain" data-do="bill" title="Turn this approved change order into a draft invoice so the extra work gets billed.">Bill</button>`,
  delete: html`<button type="button" class="mini danger" data-do="delete" title="Delete" aria-label="Delete"><i data-ic=trash></i></button>`,
}

/**
 * The floor line appears for a field request with hours while a rate is known: 10 hours at 42
 * suggest 420. Any other status gives a floor of 0, which hides the line and its button.
 */
function titleCell(order: ChangeOrder): Markup {
  const { title, description, requested_by, est_hours, est_materials, work_stalled, photos, signer_name } = order
  const floor = floorOf(order, floorRate)
  const details = [
    requested_by && `Requested by: ${requested_by}`,
    est_hours && `Est. ${figure(est_hours)} hrs`,
    est_materials && `Materials: ${est_materials}`,
  ].filter(Boolean)
  // A description that merely repeats the title is left out. The dot before the stalled note is
  // set only when other details precede it.
  return html`<div><b data-no-tr>${title}</b>
    ${description && description !== title && html`<small data-no-tr>${description}</small>`}
    ${(details.length > 0 || work_stalled) && html`<small>${details.join(' · ')}${work_stalled && html`${details.length > 0 && ' · '}<b class="loss">work stalled until approved</b>`}</small>`}
    ${floor > 0 && html`<small class="floor"><span class="pill plain" title="Estimated field hours × journeyman rate card. Labour cost floor — mark up before billing."><span class="pic">💡 </span>Suggested floor ${invMoney(floor)}</span> <button type="button" class="mini" data-do="use">Use</button></small>`}
    ${photos?.map((path, at) => html`<button type="button" class="btn-pay" data-do="photo" data-path="${path}">Photo ${at + 1}</button> `)}
    ${signer_name && html`<small class="gain">signed by ${signer_name}</small>`}</div>`
}

/**
 * Once the order is agreed on the field is locked, and priceIn goes by the stored amount instead.
 * An order without an amount shows 0.
 */
function priceCell(order: ChangeOrder): Markup {
  return html`<input min="0" inputmode="decimal" data-do="price" value="${Number(order.amount) || 0}" aria-label="Price of ${order.title}"${isAgreed(order) && html` disabled`}>`
}

function statusCell(order: ChangeOrder): Markup {
  const { label, pill } = labelOf(order)
  return html`<div><span class="pill ${pill}">${label}</span></div>`
}

/**
 * Opening is possible in every status, also once an order is invoiced and offersOf has nothing
 * left to offer.
 */
function actionsCell(order: ChangeOrder): Markup {
  // The trade app has no invoices.
  const offers = offersOf(order).filter((offer) => offer !== 'bill' || hasView('view-invoices'))
  return html`<div class="acts"><button type="button" class="mini" data-do="open">Open</button>${offers.map((offer) => BUTTONS[offer])}</div>`
}

/** What the row's field says now, or what was agreed on. */
function priceIn(order: ChangeOrder, control: HTMLElement): number {
  // The control may be any button of the row, so the field is found by way of the row. Empty or
  // unreadable text becomes 0, which the callers take for no price.
  const field = control.closest('tr')!.querySelector<HTMLInputElement>('[data-do="price"]')!
  return Number(isAgreed(order) ? order.amount : field.value) || 0
}

function price(order: ChangeOrder, control: HTMLElement): Promise<boolean> {
  return setPrice(order, priceIn(order, control))
}

/** The rates of the crew may have changed since the page has read them. */
async function takeFloor(order: ChangeOrder): Promise<boolean> {
  // This is the figure that the row was drawn with, worked out from the rate of the last reading.
  // It is compared with one from fresh rates, so that nobody accepts a price they haven't seen: 10
  // hours shown at 42 are 420, and if the rate is 45 by now, the 450 is announced but not stored.
  const shown = floorOf(order, floorRate)
  const rates = await readRates(projects.business)
  // Without this stop, unread rates would count as a rate of 0 and the message below would name a
  // floor of 0.
  if (!rates) throw new Error('the rates of your crew could not be read.')
  const floor = floorOf(order, floorRateOf(rates))
  if (floor === shown) return setPrice(order, floor)
  toast(
    `Your rates have changed meanwhile, so the price was left as it is. The suggested floor is ${invMoney(floor)} now.`,
  )
  return true
}

/** Whoever has its link finds the new price there. */
async function setPrice({ id }: ChangeOrder, amount: number): Promise<boolean> {
  // The select makes the update return the rows it has hit. Without it, an order that is gone
  // would look the same as one that was saved.
  const { data, error } = await supa.from('change_orders').update({ amount }).eq('id', id).select('id')
  if (error) toast(`Couldn't save the change-order amount: ${explain(error.message)}`)
  else await hasChanged({ data })
  return true
}

/** Once it is agreed on, a price stands: work that has none by then can't be billed any more. */
function goesUnpriced({ title }: ChangeOrder, step: 'send' | 'approve', okText: string) {
  return openDialog({
    title: `This change order has no price yet — ${step} it for ${currencySign()}0?`,
    note: `${title}. Enter an amount first to bill for the extra work.`,
    okText,
  })
}

/** Takes an order further while it still waits for a decision, and while nobody else has given it another price. */
function decide({ id, amount: shown }: ChangeOrder, columns: Partial<ChangeOrder> & { amount: number }) {
  // Two amounts pass: the one this page has read and the one about to be written, since the price
  // field may have stored the latter already. With 500 read and 600 typed, a stored 500 or 600
  // goes through, but a 700 from somebody else hits no row. An amount of null can't be matched by
  // a list in SQL, so the price is left out of the condition then.
  const write = supa.from('change_orders').update(columns).eq('id', id).in('status', PENDING)
  return (shown === null ? write : write.in('amount', [shown, columns.amount])).select('id')
}

/** The database adds it to the contract in the same step. */
async function approve(order: ChangeOrder, control: HTMLElement): Promise<boolean> {
  // This has to come before priceIn, which would turn an unreadable number into 0 and so into an
  // approval without a price.
  if (!hasGoodNumbers(control.closest('tr')!)) return false
  const amount = priceIn(order, control)
  if (amount === 0 && !(await goesUnpriced(order, 'approve', 'Approve'))) return false
  const { data, error } = await decide(order, { status: 'approved', amount })
  if (error) {
    toast(`Couldn't approve the change order: ${explain(error.message)}`)
    return false
  }
  // The projects are loaded again because approving changes the contract value in the database,
  // which the figures of the project rest on.
  await hasChanged({ data })
  await projects.load()
  return true
}

/** It keeps its link: the client may be reading there. */
async function link(order: ChangeOrder, control: HTMLElement): Promise<boolean> {
  if (!hasGoodNumbers(control.closest('tr')!)) return false
  const { title } = order
  const amount = priceIn(order, control)
  if (amount <= 0 && !(await goesUnpriced(order, 'send', 'Continue'))) return false
  const share_token = order.share_token ?? randToken()
  // Token, price and status go in one update, so the client can't find a link whose order still
  // has the old price. A field request becomes one that awaits sign-off by this.
  const { data, error } = await decide(order, { share_token, amount, status: 'pending_client' })
  if (error) {
    toast(`Couldn't create link: ${explain(error.message)}`)
    return false
  }
  // If no row was hit, a new token was not stored either, and its address would lead nowhere. So
  // nothing is copied or shown.
  if (!(await hasChanged({ data }))) return true
  const address = customerLink('co', share_token)
  // Copying can fail, so the dialog shows the address in a field as well and words its note
  // accordingly.
  const isCopied = await copyText(address)
  await openDialog({
    title: '🔗 E-sign link',
    note: `${title}, ${money(amount)}. ${isCopied ? 'Copied to clipboard — send' : 'Send'} this to the client to review & e-sign the change order.`,
    fields: [{ name: 'link', label: 'Link', value: address }],
    okText: 'Done',
    cancelText: 'Close',
  })
  return true
}

async function bill(order: ChangeOrder): Promise<boolean> {
  // The result may be missing altogether, which counts as not billed. Only a success changes what
  // the projects show, so only then are they loaded again.
  const billed = await run('billChangeOrder', order, projects.business)
  if (billed?.ok) await projects.load()
  return Boolean(billed?.ok)
}
