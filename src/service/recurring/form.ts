/*
 * Runs the form in which a new recurring service is planned, from the first keystroke to the saved
 * row. wireForm ties the buttons, the draft, the customer picker and the address search to the
 * page once; begin empties the form for the next plan, and save checks and sends it. The id of the
 * plan is shared by these steps: it stays the same while a plan is being typed or tried again, and
 * changes when the form begins anew or a draft is restored.
 */
import { workAddress } from '../../business/customers/customers'
import { customerIn, NOBODY_MEANT } from '../../business/customers/whom'
import { offerCrew } from '../../business/people/choices'
import { todayAt } from '../../business/settings'
import { notePoint } from '../../core/addresses/fields'
import { addrReady } from '../../core/addresses/service'
import type { StreetResult } from '../../core/addresses/streets'
import { busy, isBusy } from '../../core/busy'
import { put, textIn } from '../../core/controls'
import { uuid } from '../../core/device/ids'
import { draftsOf } from '../../core/drafts'
import { explain } from '../../core/failure'
import { WF } from '../../core/namespace'
import { $, say } from '../../core/page'
import { type Point, pointOf } from '../../core/point'
import { saveNew } from '../../core/save-new'
import type { View } from '../../core/view'
import { bringing } from '../choices'

const MESSAGE = 'svc-msg'

/** The plan in the form has its id before it is saved. */
let id = uuid()

/** What the form says, as it was typed. */
interface Typed {
  texts: Record<string, string>
  custId?: string
  billed: boolean
  point: Point | null
}

/**
 * These are the ids of the fields without their "svc-" prefix. Reading and restoring both go by
 * these names, so a field that is missing here is missing from the draft as well.
 */
const TEXTS = ['customer', 'addr', 'title', 'worker', 'notes', 'freq', 'weekday', 'day', 'start', 'price', 'period']

function typed(): Typed {
  return {
    texts: Object.fromEntries(TEXTS.map((name) => [name, textIn(`svc-${name}`)])),
    custId: $('svc-customer')!.dataset.custId,
    billed: $<HTMLInputElement>('svc-auto-on')!.checked,
    point: pointOf($('svc-addr')!.dataset),
  }
}

/**
 * Frequency, start date and the like don't count, since an untouched form has values there too;
 * begin always fills in the start date.
 */
function isMeaningful({ texts }: Typed): boolean {
  return ['customer', 'addr', 'title', 'notes', 'price'].some((name) => texts[name]?.trim())
}

/** The form of a new plan, which takes the place of the lists. */
export function wireForm(services: View<unknown>): void {
  const form = $<HTMLFormElement>('svc-form')!
  const { offerDraft, clearDraft, watchDraft } = draftsOf<Typed>({
    prefix: 'svc',
    table: 'service_schedules',
    called: 'service',
    // It is a function because the business is asked for when it is needed, not once at wiring.
    business: () => services.business,
    isNew: () => true,
    read: () => ({ id, data: typed() }),
    isMeaningful,
    restore({ id: known, data: { texts, custId, billed, point } }) {
      // The form is emptied first, and that gives it a new id. The id of the draft has to be set
      // after it, or the restored plan would be saved under another one.
      begin(form, services.business)
      id = known!
      for (const [name, text] of Object.entries(texts)) put(`svc-${name}`, text)
      $('svc-customer')!.dataset.custId = custId ?? ''
      $<HTMLInputElement>('svc-auto-on')!.checked = billed
      notePoint($<HTMLInputElement>('svc-addr')!, point ?? {})
      // The frequency was just put in by code, so the choice between weekday and day of the month
      // is brought in line here.
      fitFrequency()
    },
  })
  const show = (open: boolean) => {
    $('svc-page')!.hidden = !open
    $('svc-lists')!.hidden = open
    window.scrollTo(0, 0)
    $(open ? 'svc-customer' : 'svc-new')!.focus({ preventScroll: true })
  }
  $('svc-new')!.addEventListener('click', () => {
    // Going back leaves the text in the form. A draft is offered only if nothing meaningful stands
    // there, so it can't replace what was typed.
    if (!isMeaningful(typed())) offerDraft()
    show(true)
  })
  $('svc-back')!.addEventListener('click', () => show(false))
  $('svc-cancel')!.addEventListener('click', () => {
    say(MESSAGE)
    show(false)
  })
  $('svc-freq')!.addEventListener('change', fitFrequency)
  form.addEventListener('submit', (event) => {
    event.preventDefault()
    busy($('svc-save'), async () => {
      // A thrown error and a refused save both end as false. The form then stays open with its
      // text, its draft and its id, ready for another try.
      if (!(await save(services.business).catch(fail))) return
      clearDraft()
      begin(form, services.business)
      show(false)
      await services.load()
    })
  })
  const address = $<HTMLInputElement>('svc-addr')!
  const fillAddress = bringing()
  WF.mountCustomerPicker?.($<HTMLInputElement>('svc-customer'), {
    owner: () => services.business,
    onSelect(customer) {
      const place = workAddress(customer)
      // Whoever is new by the time that the form is sent has the address that stands there.
      if (place || !isBusy($('svc-save')!)) fillAddress(address, place)
    },
  })
  serveAddress(address)
  watchDraft(form)
  begin(form, services.business)
  WF._applyPackPresets?.()
}

/** Who can be sent, as it is known now; what was chosen stays. */
export function offerPeople(business: string): Promise<void> {
  return offerCrew($<HTMLSelectElement>('svc-worker'), business, { nameless: 'Worker' })
}

/**
 * A reset by the browser covers only the values of fields. The chosen customer, the point of the
 * address and the fields shown for the frequency live outside of them and are set right one by
 * one.
 */
function begin(form: HTMLFormElement, business: string): void {
  id = uuid()
  form.reset()
  $('svc-customer')!.dataset.custId = ''
  // Emptied by the page, the field would keep the place of the last address.
  notePoint($<HTMLInputElement>('svc-addr')!, {})
  $<HTMLInputElement>('svc-start')!.value = todayAt(business)
  say(MESSAGE)
  fitFrequency()
}

/**
 * Weekly and biweekly plans go by a weekday; any other frequency goes by a day of the month.
 */
const isByWeek = (frequency: string) => frequency === 'weekly' || frequency === 'biweekly'

function fitFrequency(): void {
  const byWeek = isByWeek(textIn('svc-freq'))
  offer('svc-weekday', byWeek)
  offer('svc-day', !byWeek)
}

/** What isn't asked is no fault of the form either: the browser would refuse to send it without a word. */
function offer(id: string, asked: boolean): void {
  const field = $<HTMLInputElement>(id)!
  field.disabled = !asked
  field.closest<HTMLElement>('.field')!.hidden = !asked
}

/** Without the address service the public street search helps out. */
function serveAddress(field: HTMLInputElement): void {
  if (addrReady()) return
  window.WrenfoldGeo?.attach({
    street: field.id,
    onPick({ properties: found, geometry }: StreetResult) {
      // Number "12" and street "Main St" give "12 Main St". A place without a street is called by
      // its name, and parts that are missing leave no stray commas.
      const street = [found.housenumber, found.street || found.name].filter(Boolean).join(' ')
      const town = found.city || found.town || found.village
      field.value = [street, town, found.state, found.postcode, found.country].filter(Boolean).join(', ')
      // The coordinates come with the longitude first, so they are named in that order before they
      // are passed on. Without a geometry both are undefined.
      const [lng, lat] = geometry?.coordinates ?? []
      notePoint(field, { lat, lng })
    },
  })
}

async function save(business: string): Promise<boolean> {
  const customer_name = textIn('svc-customer').trim()
  if (!customer_name) {
    say(MESSAGE, 'Enter a customer.', 'err')
    return false
  }
  const frequency = textIn('svc-freq')
  const byWeek = isByWeek(frequency)
  const price = textIn('svc-price')
  say(MESSAGE, 'Saving…')
  const customer_id = await customerIn($('svc-customer')!, business)
  // Only undefined stops the save; any other answer, null included, goes into the row as it is.
  if (customer_id === undefined) {
    say(MESSAGE, NOBODY_MEANT, 'err')
    return false
  }
  // Just one of weekday and day_of_month is filled: a weekly plan has null for the day of the
  // month, and a plan by the month has null for the weekday. An empty day becomes 0 and therefore
  // 1. An empty price is stored as null, while a typed 0 stays 0. An address without a point adds
  // no coordinates, as spreading null adds nothing.
  const { error } = await saveNew('service_schedules', {
    id,
    employer: business,
    customer_name,
    customer_id,
    address: textIn('svc-addr').trim() || null,
    ...pointOf($('svc-addr')!.dataset),
    title: textIn('svc-title').trim() || null,
    notes: textIn('svc-notes').trim() || null,
    worker: textIn('svc-worker') || null,
    frequency,
    weekday: byWeek ? Number(textIn('svc-weekday')) : null,
    day_of_month: byWeek ? null : Number(textIn('svc-day')) || 1,
    start_date: textIn('svc-start') || todayAt(business),
    price: price === '' ? null : Number(price),
    auto_invoice: $<HTMLInputElement>('svc-auto-on')!.checked,
    bill_period: textIn('svc-period'),
    active: true,
  })
  return error ? fail(error) : true
}

/**
 * It answers false so that it can serve as the handler of a rejected save and as the result of a
 * refused one.
 */
function fail({ message }: { message: string }): false {
  say(MESSAGE, `The service wasn't saved: ${explain(message)}`, 'err')
  return false
}
