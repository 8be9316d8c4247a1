/*
 * Asks for the details of a new visit in a dialog and stores either a dated job or a repeating
 * schedule, depending on whether a repeat was chosen. What is already known, say from an estimate,
 * fills the fields beforehand. Saving first settles which customer is meant, then stores the
 * visit, and last writes a changed phone number to the customer. The address is looked up from the
 * dialog's own field, so storing has to happen while the dialog is still there. The board is
 * loaded again once the dialog reports success.
 */
import { type Customer, customerNamed, workAddress } from '../../business/customers/customers'
import { withName } from '../../business/name-match'
import { offerCrew } from '../../business/people/choices'
import { todayAt } from '../../business/settings'
import { weekdayOf } from '../../business/visits/dates'
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { explain } from '../../core/failure'
import { currencySign } from '../../core/format'
import { hasSent } from '../../core/has-sent'
import { WF } from '../../core/namespace'
import { $ } from '../../core/page'
import { pointOf } from '../../core/point'
import { saveNew } from '../../core/save-new'
import { suggest } from '../../core/suggestions'
import { toast } from '../../core/toast'
import type { View } from '../../core/view'
import { bringing } from '../choices'
import { giveVisitTasks } from '../visits/tasks'
import { faultOf } from '../written'
import type { Schedule } from './reading'

/** What is known of a visit before somebody plans it. */
interface Prefill {
  /**
   * Without it, a prefilled `name` is merely text, and the customer is looked up by that name on
   * saving.
   */
  custId?: string
  name?: string
  phone?: string
  address?: string
  /**
   * Kept with the job or schedule as `source_estimate_id`; it also brings up the hint about
   * deposits beside the repeats.
   */
  sourceEstimateId?: string
  title?: string
  price?: number | null
  note?: string
}

const REPEATS = [
  { value: '', label: 'One-time' },
  { value: 'weekly', label: 'Weekly' },
  { value: 'biweekly', label: 'Bi-weekly' },
  { value: 'monthly', label: 'Monthly' },
]

const EACH_DAY =
  '— the price is asked for each visit that is done. What a deposit or the invoice of the estimate asks for comes off the first ones.'

/** Plans a single visit, or one that repeats. */
export async function newVisit(board: View<Schedule>, prefill: Prefill = {}): Promise<void> {
  const { business } = board
  const services = WF._packServices?.() ?? []
  // Made once for the dialog, so that saving again after a fault sends the same id and not a
  // second one.
  const id = uuid()
  // Follows the picker through `remember`, and `save` reads it later. A prefilled customer has
  // just the one phone number that was passed along.
  let customer: (Pick<Customer, 'id' | 'name'> & Phones) | null = prefill.custId
    ? { id: prefill.custId, name: prefill.name ?? '', phone: prefill.phone }
    : null
  const [fillAddress, fillPhone] = [bringing(prefill.address), bringing(prefill.phone)]
  const remember = (chosen: Customer) => {
    customer = chosen
    fillAddress($('dlg-address'), workAddress(chosen))
    fillPhone($('dlg-phone'), phoneOf(chosen))
  }
  // Not awaited yet: the suggestions below need the title field, which is there while the dialog
  // is open. Waiting here would attach them after it had closed.
  const asking = hasSent({
    title: 'New visit',
    note: prefill.note,
    okText: 'Schedule it',
    fields: [
      {
        name: 'customer',
        label: 'Customer',
        type: 'custpicker',
        owner: business,
        onSelect: remember,
        value: prefill.name,
        required: true,
      },
      {
        name: 'title',
        label: 'Visit type',
        value: prefill.title,
        placeholder: `e.g. ${services[0] ?? 'Service call'}`,
      },
      {
        name: 'address',
        label: 'Address',
        value: prefill.address,
        placeholder: 'Auto-fills from the client — or type (autocompletes)',
      },
      {
        name: 'phone',
        label: 'Client phone',
        value: prefill.phone,
        placeholder: 'For on-the-way texts & calls',
        hint: "— saved to the client's file; texts still need their SMS consent",
      },
      {
        name: 'price',
        label: 'Price (optional)',
        type: 'number',
        min: 0,
        value: prefill.price,
        placeholder: `${currencySign().trim()} per visit`,
        hint: '— used by → Invoice and auto-invoicing; leave blank to price later',
      },
      { name: 'worker', label: 'Assign to crew', type: 'select', offer: (select) => offerCrew(select, business) },
      { name: 'date', label: 'Visit date', type: 'date', value: todayAt(business), required: true },
      { name: 'start', label: 'Start time (optional)', type: 'time', hint: '— one-time visits only' },
      {
        name: 'repeats',
        label: 'Repeats',
        type: 'select',
        options: REPEATS,
        hint: prefill.sourceEstimateId && EACH_DAY,
      },
      {
        name: 'auto',
        label: 'Auto-invoice completed visits (repeating only)',
        type: 'checkbox',
        hint: '— a draft invoice per completed visit, priced from the Price field',
      },
    ],
    async save(entered) {
      const name = entered.customer.trim()
      // Under another name than the chosen one's stand the wrong details, until the picker has looked it up.
      const meant = customer ? withName([customer], name) : await customerNamed(business, name)
      // Nothing has been written at this point, so the name can be corrected and saved again.
      if (!meant) return 'Pick a client from your list — or use ＋ Add new client in the dropdown.'
      // The field `customer` holds a name when it comes from the dialog. `store` expects the id
      // there and the trimmed name under `name`, so both must come after the spread.
      const fault = await store(id, business, { ...entered, name, customer: meant.id }, prefill.sourceEstimateId)
      if (fault) return fault
      const phone = entered.phone.trim()
      // An emptied field leaves the stored number alone. The comparison uses the number that was
      // shown, so a customer with just a mobile doesn't get it copied into `phone`.
      if (!phone || phone === phoneOf(meant)) return
      const written = supa.from('customers').update({ phone }).eq('id', meant.id).select('id')
      const unsaved = await faultOf("The visit is planned, but the client's phone wasn't saved", written)
      // Told in a toast and not returned, because a returned text means that saving failed, and
      // the visit is already stored by now.
      if (unsaved) toast(unsaved)
    },
  })
  suggest<string>($<HTMLInputElement>('dlg-title')!, {
    label: 'Services',
    pause: 0,
    // The services are at hand, so there is no pause before searching. Case is ignored, and an
    // empty text matches every service.
    find: async (text) => services.filter((service) => service.toLowerCase().includes(text.toLowerCase())),
    option: (service) => service,
    choose: (service, field) => (field.value = service),
  })
  if (await asking) await board.load()
}

type Phones = Partial<Pick<Customer, 'phone' | 'mobile'>>

/**
 * An empty `phone` falls through to `mobile`, which is why this uses `||` and not `??`.
 */
const phoneOf = ({ phone, mobile }: Phones) => phone || mobile || ''

/** Says what went wrong, or nothing. */
async function store(
  id: string,
  employer: string,
  entered: Record<string, any>,
  estimate?: string,
): Promise<string | undefined> {
  const { name: customer_name, customer: customer_id, date, repeats, auto } = entered
  const title = entered.title.trim()
  const worker = entered.worker || null
  // A blank price becomes `null`, which leaves the visit unpriced; it must not turn into 0.
  const price = entered.price ? Number(entered.price) : null
  // Takes the point from the open dialog and may ask the address service, so it comes before
  // either kind of record is written.
  const place = await placeOf(entered.address.trim())
  if (repeats) {
    // A schedule is tied to a weekday or to a day of the month, and the other stays `null`.
    // Monthly from 2025-03-14 stores day 14 and no weekday; weekly and biweekly store the weekday
    // of the start date.
    const byWeek = repeats !== 'monthly'
    const { error } = await saveNew('service_schedules', {
      id,
      employer,
      customer_name,
      customer_id,
      address: place.address,
      title: title || null,
      worker,
      frequency: repeats,
      weekday: byWeek ? weekdayOf(date) : null,
      day_of_month: byWeek ? null : Number(date.slice(-2)),
      start_date: date,
      active: true,
      price,
      auto_invoice: auto,
      bill_period: auto ? 'per_visit' : null,
      source_estimate_id: estimate ?? null,
    })
    // Leaves before any tasks are given out, as there is no schedule to give them for.
    if (error) return `Couldn't create the schedule: ${explain(error.message)}`
    // Whoever goes hears of the first visits.
    void giveVisitTasks(employer)
    // A repeating visit ends here and makes no job of its own. The tasks are still being given
    // out, and the answer doesn't wait for them.
    return
  }
  // A single visit keeps the start time and the point of the address, neither of which the
  // repeating schedule above is given.
  const { error } = await saveNew('jobs', {
    id,
    employer,
    name: title || `Visit — ${customer_name}`,
    customer_name,
    customer_id,
    contract_value: price,
    ...place,
    lead_worker: worker,
    active: true,
    scheduled_date: date,
    scheduled_start_time: entered.start || null,
    source_estimate_id: estimate ?? null,
  })
  return error ? `Couldn't schedule: ${explain(error.message)}` : undefined
}

/** The point that was picked with the address, else what the address service makes of what was typed. */
async function placeOf(typed: string) {
  const picked = pointOf($('dlg-address')?.dataset)
  // With a picked point the service isn't asked, and the typed text stays as it is. An empty
  // address is stored as `null`.
  if (picked || !typed) return { address: typed || null, ...picked }
  const found = await WF.geocodeAddr?.(typed)
  // Without a result, or where there is no address service, the typed text is kept without a
  // point, so an unknown address doesn't stop the planning.
  return found ? { address: found.formatted || typed, lat: found.lat, lng: found.lng } : { address: typed }
}
