/*
 * Turns the ticked hours and materials into a draft invoice through one database call, after
 * checking the fields, the customer and the prices. The selection is taken once, at the press; the
 * rates are read anew just before sending, and a changed charge stops the run with a message. The
 * text and id of the last request stay in module state until the database answers without an
 * error, so a press repeated after a dropped connection sends the same id. After success the
 * fields are cleared and the lists are loaded again.
 */
import { isMeant, otherInvoices } from '../../business/billed-before'
import { customerIn, NOBODY_MEANT } from '../../business/customers/whom'
import { isSameName } from '../../business/name-match'
import { settingsOf } from '../../business/settings'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { textIn } from '../../core/controls'
import { uuid } from '../../core/device/ids'
import { isConnectionLost, whyUnsaved } from '../../core/failure'
import { today10 } from '../../core/format'
import { hasGoodNumbers } from '../../core/number-fields'
import { $, say } from '../../core/page'
import type { View } from '../../core/view'
import { readRates } from './reading'
import { type Chosen, chosen, readKeepingTicks, recalc, type Work } from './selection'
import { restartTaxes, startTaxes, taxIn } from './taxes'
import { byCustomer, invoiceOf, type Labour, labourIn, type Material, priceOf } from './work'

const MESSAGE = 'bt-msg'
const GONE =
  'Some of these hours or materials have been billed, changed or deleted meanwhile, so no invoice was created. The lists are up to date now: check them, then press the button again.'
const OTHER =
  'Rates or taxes have changed meanwhile, so no invoice was created. What is selected comes to what you see here now: check it, then press the button again.'
const LOST =
  'The connection dropped, so the invoice may not have been created. Press the button again: it is created only once.'

/** What was sent and not answered yet: it may be stored. */
let unanswered = { content: '', id: '' }

/** Puts what is ticked on a new draft. */
export async function createInvoice(work: View<Work>): Promise<void> {
  say(MESSAGE)
  if (!hasGoodNumbers($('bt-rate')!.parentElement!)) return
  if (!textIn('bt-number').trim()) {
    window.__billDetailsReveal!()
    $('bt-number')!.focus()
    return say(MESSAGE, 'Open “Invoice details” and enter an invoice number.', 'err')
  }
  // The lines and what counts as billed are made of the same, whatever is unticked while the customer is looked up.
  const selected = chosen(work.data!)
  const { labour, materials } = selected
  if (!labour.length && !materials.length) return say(MESSAGE, 'Select some hours or materials to bill.', 'err')
  // Written as a negation so that a missing or NaN rate is caught along with zero and negative
  // ones.
  const rateless = labour.filter(({ rate }) => !(rate > 0)).map(({ name }) => name)
  if (rateless.length) {
    const text = `No bill rate for: ${[...new Set(rateless)].join(', ')}. Set their bill rate in Worker details, a default labor markup in Settings, or a charge‑out rate above.`
    return say(MESSAGE, text, 'err')
  }
  const expenses = materials.map(({ id, amount, tax_amount }) => ({ id, amount, tax_amount: Number(tax_amount) }))
  const create = async () => {
    // Undefined stops here, while null goes on: a draft may have no customer on file.
    const customer_id = await customerIn($('bt-customer')!, work.business)
    if (customer_id === undefined) return say(MESSAGE, NOBODY_MEANT, 'err')
    const charged = charge(selected)
    const invoice = { ...details(work.business), ...charged }
    const content = JSON.stringify([invoice, labour.map(({ time }) => time), expenses])
    // The same text as an unanswered request means a retry: its questions were answered then, so
    // they are skipped and the id is kept. Changing so much as the due date makes it a new request
    // with a new id.
    const isAgain = unanswered.content === content
    if (!isAgain) {
      const others = othersIn(selected, { name: invoice.customer_name ?? '', id: customer_id })
      // Whom else it is for comes first: of many projects there is much to read.
      const told = [others, await otherInvoicesOf(labour)]
      if (!(await isMeant('Create this invoice?', told.filter(Boolean).join('\n\n')))) return
    }
    // Nobody knows how long those questions stood there.
    await renewRates(work)
    // Takes the selection anew, because renewRates has replaced the labour and materials while
    // `selected` still holds the old ones. On a mismatch nothing is sent; on a match the invoice
    // made before the questions is still right.
    if (JSON.stringify(charge(chosen(work.data!))) !== JSON.stringify(charged)) return say(MESSAGE, OTHER, 'err')
    // Stored before the call goes out, so that the next press finds it if the answer is lost.
    if (!isAgain) unanswered = { content, id: uuid() }
    await bill(work, { ...invoice, customer_id }, labour, expenses)
  }
  const fail = (error: Error) => say(MESSAGE, whyUnsaved('invoice', error), 'err')
  await busy($('bt-create'), () => create().catch(fail), 'Creating invoice…')
}

const charge = ({ labour, materials }: Chosen) => invoiceOf(labour, materials, taxIn('bt-tax'), taxIn('bt-tax2'))

/** What hours and materials are charged at by now: the page may have been open since this morning. */
async function renewRates({ business, data }: View<Work>): Promise<void> {
  const { crew, markup, isTaxBack } = await readRates(business)
  const all = data!
  const materials = all.materials.map((one) => ({ ...one, price: priceOf(one, isTaxBack) }))
  // Changed in place, so that the next chosen(work.data) works with the new prices.
  Object.assign(all, { materials, markup, labour: labourIn({ ...all, crew }) })
  startTaxes(business)
  recalc(all)
}

/**
 * A blank customer or due date becomes null, and a blank issue date becomes today.
 */
function details(owner: string) {
  return {
    owner,
    number: textIn('bt-number').trim(),
    customer_name: textIn('bt-customer').trim() || null,
    issued_on: textIn('bt-date') || today10(),
    due_on: textIn('bt-due') || null,
    subject: 'Billable time & materials',
    customer_notes: settingsOf(owner).default_notes ?? 'Thanks for your business.',
  }
}

type Draft = ReturnType<typeof details> & ReturnType<typeof invoiceOf> & { customer_id: string | null }

async function bill(
  work: View<Work>,
  draft: Draft,
  labour: Labour[],
  expenses: Pick<Material, 'id' | 'amount' | 'tax_amount'>[],
): Promise<void> {
  const worked = labour.map(({ time }) => time)
  const { data: billed, error } = await supa.rpc('bill_work', {
    p_invoice: { ...draft, id: unanswered.id },
    p_time: worked,
    p_expenses: expenses,
  })
  // An error keeps `unanswered`, because the invoice may exist all the same; an answer of either
  // kind below clears it.
  if (error) return say(MESSAGE, isConnectionLost(error.message) ? LOST : error.message, 'err')
  unanswered = { content: '', id: '' }
  if (!billed) {
    await readKeepingTicks(work)
    return say(MESSAGE, GONE, 'err')
  }
  for (const field of ['number', 'customer', 'rate']) $<HTMLInputElement>(`bt-${field}`)!.value = ''
  $('bt-customer')!.dataset.custId = ''
  restartTaxes(work.business)
  window.__reloadInvoices?.()
  await work.load()
  // One entry of labour can stand for several shifts: two with 3 and 1 are told as 4 time entries.
  const shifts = worked.reduce((sum, time) => sum + time.shifts, 0)
  const [time, material] = [counted(shifts, 'time entry', 'time entries'), counted(expenses.length, 'material')]
  say(MESSAGE, `Invoice ${draft.number} created — ${time} + ${material} billed ✓`, 'ok')
}

async function otherInvoicesOf(labour: Labour[]): Promise<string> {
  // Keyed by job, so a project with five workers is looked up once; hours without a job are left
  // out.
  const jobs = new Map(labour.flatMap(({ time, jobName }) => (time.job_id ? [[time.job_id, jobName] as const] : [])))
  const told = await Promise.all([...jobs].map(async ([id, name]) => [name, await otherInvoices(id)]))
  return told.flatMap(([name, note]) => (note ? [`${name}\n${note}`] : [])).join('\n\n')
}

/** Whom else it is for: all of it goes onto the invoice of whoever is named. */
function othersIn({ labour, materials }: Chosen, named: Whom): string {
  const all = byCustomer([...labour, ...materials]).map(([name, [one]]) => ({ name, id: one!.customer_id }))
  // A project may know by name alone who was put on file since.
  const isTwice = (one: Whom) => !one.id && all.some((other) => other.id && isSame(one, other))
  // Drops the nameless, the customer named on the invoice, and one known by name alone who also
  // appears with an id: Birch without an id beside Birch with id 9 is told once.
  const others = all.filter((one) => one.name && !isSame(one, named) && !isTwice(one)).map(({ name }) => name)
  if (named.name) return others.length ? `Some of it is for other customers: ${others.join(', ')}.` : ''
  return others.length > 1 ? `It is for several customers: ${others.join(', ')}.` : ''
}

interface Whom {
  name: string
  id?: string | null
}

/**
 * Ids decide only when both sides have one; otherwise the names do, so a customer without an id
 * can still match.
 */
const isSame = (one: Whom, other: Whom) => (one.id && other.id ? one.id === other.id : isSameName(one.name, other.name))

function counted(count: number, one: string, many = `${one}s`): string {
  return `${count} ${count === 1 ? one : many}`
}
