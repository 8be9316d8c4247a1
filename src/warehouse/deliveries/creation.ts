/*
 * Draws the form for a new delivery and sends it to the store. The view reads warehouses, crew and
 * jobs together, fills the selects and keeps at least one item row. On submit the input is
 * checked, the customer settled, and everything goes out in one call under an id made here. That
 * id and the content sent are remembered in sent until the outcome is known, so a repeat after a
 * lost connection doesn't become a second delivery. Afterwards the form is emptied and the list of
 * runs loaded again.
 */
import { type Customer, customerNamed, findCustomers } from '../../business/customers/customers'
import { offerJobs } from '../../business/jobs/choices'
import { offerMaterials } from '../../business/materials/choices'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { explain, isConnectionLost } from '../../core/failure'
import { html, type Markup } from '../../core/html'
import { $, say } from '../../core/page'
import { suggest } from '../../core/suggestions'
import { toast } from '../../core/toast'
import { type View, view } from '../../core/view'
import { formLines, type Lines, numberIn, typedIn } from '../lines'
import { offer, type Place, readPlaces } from '../stock/shelves'
import { isStored, runs } from './runs'

interface Choices {
  places: Place[]
  crew: (Named & { role: string | null })[]
}

interface Named {
  id: string
  name: string
}

const SUGGESTED = 8

/**
 * Set in wire and used by draw and create, so wire has to run before either of them.
 */
let lines: Lines<never>

/** The form for a new delivery. */
export const creation: View<Choices> = view<Choices>({
  id: 'del-new',
  unread: 'What the form offers could not be loaded.',
  read,
  draw({ places, crew }) {
    const options = (all: Named[], none: string) =>
      html`${all.length ? all.map(({ id, name }) => html`<option value="${id}">${name || 'Job'}</option>`) : html`<option value="">${none}</option>`}`
    const sources = places.map(({ location_id, name }) => ({ id: location_id, name }))
    offer('del-source', options(sources, 'No warehouse yet'))
    const drivers = crew.map(
      ({ id, name, role }) => html`<option value="${id}">${name}${role && ` (${role})`}</option>`,
    )
    offer('del-driver', html`<option value="">—</option>${drivers}`)
    // Rows that are already there stay, with whatever was typed into them, when the form is drawn
    // again.
    if (!lines.rows().length) lines.fill()
  },
  respond: {
    add: () => lines.add().querySelector<HTMLElement>('input, select')!.focus(),
  },
  wire() {
    const body = $('del-items')!
    lines = formLines(body, itemRow, () => {
      // The last row can't be removed. With two rows both buttons work; once one is gone, the
      // other's is disabled.
      for (const button of body.querySelectorAll<HTMLButtonElement>('[data-remove]')) {
        button.disabled = body.childElementCount === 1
      }
      // Selects that have their options already are passed over, so a material chosen in another
      // row isn't lost when a row is added.
      for (const select of body.querySelectorAll<HTMLSelectElement>('select:empty')) {
        offerMaterials(select, creation.business, 'Material…').catch(console.warn)
      }
    })
    const form = $('del-form')!
    form.addEventListener('change', () => {
      // Parts without data-to belong to both kinds and are never touched here.
      for (const part of form.querySelectorAll<HTMLElement>('[data-to]')) part.hidden = part.dataset.to !== chosenKind()
    })
    form.addEventListener('submit', (event) => {
      event.preventDefault()
      void busy(form.querySelector('.btn:not(.quiet)'), create)
    })
    suggest<Customer>(field('customer'), {
      label: 'Customers',
      pause: 100,
      // Empty text and a failed search both give null instead of a rejection.
      find: async (text) => (text ? findCustomers(creation.business, text, SUGGESTED).catch(() => null) : null),
      option: ({ name }) => name,
      // A new search drops the id of the customer picked before. Otherwise a name changed after
      // picking would still be sent with the old customer's id.
      onSearch: () => (field('customer').dataset.custId = ''),
      choose: ({ id, name }, input) => {
        input.value = name
        input.dataset.custId = id
      },
    })
  },
})

const field = (name: string) => $<HTMLInputElement>(`del-${name}`)!
/**
 * Anything but a checked customer choice counts as a job site, also when nothing is checked.
 */
const chosenKind = () =>
  $('del-form')!.querySelector<HTMLInputElement>('[name=del-to]:checked')?.value === 'customer' ? 'customer' : 'jobsite'

async function read(business: string): Promise<Choices> {
  // The jobs go straight into their select, so the third result is not taken up here.
  const [places, crew] = await Promise.all([
    // What lies there doesn't matter here.
    readPlaces('short'),
    supa.rpc('warehouse_crew'),
    offerJobs($<HTMLSelectElement>('del-job'), business, { ended: 'Closed jobs' }),
  ])
  // An rpc call of the client reports a refusal in its result and doesn't reject, so Promise.all
  // alone wouldn't notice it.
  if (crew.error) throw new Error(crew.error.message)
  return { places, crew: crew.data }
}

/**
 * Nothing may stand between the tags of the select, not even a space: wire finds the ones to fill
 * by select:empty.
 */
function itemRow(): Markup {
  return html`<tr>
    <td><select name="material" aria-label="Material"></select></td>
    <td class="r" data-label="Qty"><input name="qty" min="0" inputmode="decimal" placeholder="Qty" aria-label="Quantity"></td>
    <td class="d"><button type="button" class="mini" data-remove title="Delete" aria-label="Delete"><i data-ic=close></i></button></td></tr>`
}

/** What was sent last and isn't known to be stored: the same sent again is the same delivery. */
let sent = { id: '', content: '' }

async function create(): Promise<void> {
  const refuse = (fault: string) => say('del-new-msg', fault, 'err')
  const toCustomer = chosenKind() === 'customer'
  const [source, job, name] = [field('source').value, field('job').value, field('customer').value.trim()]
  const items = lines.rows().flatMap((row) => {
    const { material, qty } = typedIn(row)
    // What can't be read as a number becomes 0, and rows without a material or a quantity above 0
    // are left out silently. Rows with 10, 0 and nothing give one item.
    const quantity = numberIn(qty) ?? 0
    return material && quantity > 0 ? { material, qty: quantity } : []
  })
  if (!source) return refuse('Pick the warehouse to send from.')
  if (!items.length) return refuse('Add at least one item with a quantity.')
  if (!toCustomer && !job) return refuse('Pick a job site.')
  if (toCustomer && !name) return refuse('Enter a customer name.')
  // False for a job site, the picked id for a customer from the suggestions, and empty or
  // undefined for a name that was just typed. The last case is looked up by name below; if nobody
  // is found, the id goes out as null and the name alone says who it is.
  let customer = toCustomer && field('customer').dataset.custId
  try {
    if (toCustomer) customer ||= (await customerNamed(creation.business, name))?.id
  } catch (error) {
    return refuse(`Couldn't create: ${explain((error as Error).message)}`)
  }
  const run = {
    p_dest_type: chosenKind(),
    p_job: toCustomer ? null : job,
    p_customer_id: customer || null,
    p_customer_name: toCustomer ? name : null,
    p_dest_address: field('address').value.trim() || null,
    p_source: source,
    p_driver: field('driver').value || null,
    p_proof: field('proof').value,
    p_items: items,
    p_notes: field('notes').value.trim() || null,
  }
  // The id is left out of the content, as it is the content that decides whether the id may be
  // used again.
  const content = JSON.stringify(run)
  // Something else was entered since a send whose outcome is open. If that earlier delivery turns
  // out to be stored, this one is held back, since it probably repeats part of it.
  if (sent.content && sent.content !== content && (await isStored(sent.id))) {
    sent = { id: '', content: '' }
    void runs.load()
    return refuse(
      'What you entered before was created after all. Look at it in the list, then create only what is missing.',
    )
  }
  // Unchanged content keeps its id. A delivery of 10 valves whose answer got lost goes out again
  // under the same id; with 12 valves it gets a new one.
  if (sent.content !== content) sent = { id: uuid(), content }
  say('del-new-msg', 'Saving…')
  const { error } = await supa.rpc('create_delivery', { ...run, p_id: sent.id })
  // Whoever corrects a delivery that is stored already would send the goods twice.
  const isLost = error !== null && isConnectionLost(error.message)
  // A lost connection counts as success if the delivery can be found by its id. Otherwise sent is
  // kept, so that the next press can repeat the same delivery.
  if (error && !(isLost && (await isStored(sent.id)))) return refuse(`Couldn't create: ${explain(error.message)}`)
  sent = { id: '', content: '' }
  say('del-new-msg')
  toast('Delivery created ✓')
  for (const part of ['address', 'notes', 'customer']) field(part).value = ''
  lines.fill()
  const panel = $<HTMLDetailsElement>('del-new')!
  panel.open = false
  // Closing the panel hides the button that was pressed, so the keyboard focus moves to the
  // heading that opens it.
  panel.querySelector('summary')!.focus()
  await runs.load()
}
