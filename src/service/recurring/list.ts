/*
 * Loads, draws and answers the office's view of recurring services. A load runs through `read`,
 * which bills what is due and then gathers people, plans, visits, bills and finished work into one
 * `Services` object; `draw` hands its parts to the modules that build the tables. The buttons in
 * those rows lead back to `respond`, where the row's id or key is looked up in that same object
 * and the matching action is called. Changes to a plan itself are written here, while those to a
 * single visit are left to `visit.ts`.
 */
import { type Person, readPeople } from '../../business/people/people'
import { todayAt } from '../../business/settings'
import { groupVisits } from '../../business/visits/billing'
import { isPlanned, plannedVisits } from '../../business/visits/planned'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { fmtDate } from '../../core/format'
import { hasChanged } from '../../core/has-changed'
import { publish } from '../../core/namespace'
import { $, setBadge } from '../../core/page'
import { type View, view } from '../../core/view'
import { showTab } from '../choices'
import { type Bill, billDueVisits } from '../visits/invoice'
import { type Plan, plansOf, readPlans, readUnbilled, readVisits } from '../visits/plans'
import { giveVisitTasks } from '../visits/tasks'
import { createInvoice, drawBills } from './billing'
import { offerPeople, wireForm } from './form'
import { drawLog, type Finished, printRecord, readFinished, sendSummary } from './log'
import { drawPlans } from './plans'
import { drawUpcoming, type Upcoming } from './upcoming'
import { finishVisit, rescheduleVisit, skipVisit, undoVisit } from './visit'

declare module '../../core/namespace' {
  interface Namespace {
    initServices?: typeof initServices
  }
}

/** Days of visits that the office runs from here. */
const AHEAD = 14

interface Services {
  people: Person[]
  plans: Plan[]
  upcoming: Upcoming[]
  bills: Bill[]
  finished: Finished[]
  /** Invoices that this load wrote by itself. */
  billed: number
}

const services: View<Services> = view<Services>({
  id: 'view-services',
  unread: 'Your recurring services could not be loaded.',
  read,
  draw({ people, plans, upcoming, bills, finished, billed }) {
    // Not awaited: the tables are drawn without waiting for the form's list of people, and a
    // failure there ends in the console instead of stopping the draw.
    offerPeople(services.business).catch(console.warn)
    drawPlans(plans, people)
    drawUpcoming(upcoming, people)
    drawBills(bills, billed)
    drawLog(finished, people)
    // Counts the visits that still wait for a decision, not the rows: with five rows of which two
    // are done, the badge gets 3.
    setBadge('badge-services', upcoming.filter(isPlanned).length)
  },
  blank: () => $('svc-plans')?.replaceChildren(),
  wire() {
    $('svc-tabs')!.addEventListener('click', showTab)
    wireForm(services)
  },
  respond: {
    auto: (id, { plans }) => switchAutoInvoice(plans.find((plan) => plan.id === id)!),
    end: (id, { plans, upcoming }) => endPlan(plans.find((plan) => plan.id === id)!, upcoming),
    edit: (key, { upcoming }) => rescheduleVisit(named(key, upcoming)),
    // Finishing and skipping are given `services.load` as well, because their offer to take the
    // mark back outlives this click and needs a way to reload.
    done: (key, { upcoming }) => finishVisit(named(key, upcoming), services.load),
    skip: (key, { upcoming }) => skipVisit(named(key, upcoming), services.load),
    undo: (key, { upcoming }) => undoVisit(named(key, upcoming)),
    record: (key, { upcoming }) => printRecord(named(key, upcoming)),
    invoice: (id, { bills }) => createInvoice(services.business, bills.find((bill) => bill.id === id)!),
    'log-record': (id, { finished }) => printRecord(finished.find(({ record }) => record.id === id)!),
    summary: (id, { finished }, button) => sendSummary(finished.find(({ record }) => record.id === id)!, button),
  },
})

const initServices = ({ id }: { id: string }) => services.open(id)
/**
 * Relies on the key coming from a row drawn from this list. A key that is not in it would give
 * undefined despite the type.
 */
const named = (key: string, upcoming: Upcoming[]) => upcoming.find((visit) => visit.key === key)!

/** What has come due is billed first, so that nothing is offered for billing that is about to be. */
async function read(business: string): Promise<Services> {
  // Who keeps no books has no such panel.
  const billed = $('svc-billing') ? await billDueVisits(business) : 0
  // Invoices written just now are missing from an invoice list drawn earlier, so that list is
  // reloaded if it has registered itself.
  if (billed) window.__reloadInvoices?.()
  giveVisitTasks(business)
  // The five reads don't depend on each other and run side by side, but if one rejects, the whole
  // load does.
  const [people, plans, records, unbilled, finished] = await Promise.all([
    readPeople(business),
    readPlans(business),
    readVisits(business),
    readUnbilled(business),
    readFinished(business),
  ])
  const upcoming = plannedVisits(plans, records, AHEAD, todayAt(business))
  // Plans for the bills are looked up from the unbilled visits themselves, not taken from the
  // `plans` read above.
  return { people, plans, upcoming, bills: groupVisits(unbilled, await plansOf(unbilled)), finished, billed }
}

function switchAutoInvoice({ id, auto_invoice, bill_period }: Plan): Promise<boolean> {
  // A plan without a billing period gets one along with the switch: off and no period becomes on
  // and 'monthly', while 'per_visit' stays as it is.
  const change = { auto_invoice: !auto_invoice, ...(!bill_period && { bill_period: 'monthly' }) }
  return hasChanged(supa.from('service_schedules').update(change).eq('id', id).select('id'))
}

/**
 * Ending keeps the plan's row and sets `active` to false. Cancelling the dialog answers false and
 * writes nothing.
 */
async function endPlan({ id, employer, customer_name, title }: Plan, upcoming: Upcoming[]): Promise<boolean> {
  const today = todayAt(employer)
  // Days are compared as text, which works for year-month-day strings. Yesterday's open visit is
  // listed in the warning, today's is not, as it can still take place.
  const left = upcoming.filter((visit) => visit.plan.id === id && visit.day < today && isPlanned(visit))
  const days = left.map(({ day }) => fmtDate(day)).join(', ')
  const note = [
    [customer_name, title].filter(Boolean).join(' · '),
    'Upcoming visits stop being scheduled.',
    left.length > 0 &&
      `Nobody has recorded the visit of ${days}. If it was done, mark it first, or it is never billed.`,
  ]
  const sure = await openDialog({
    title: 'End this recurring service?',
    note: note.filter(Boolean).join('\n'),
    okText: 'Continue',
    danger: true,
  })
  return Boolean(sure) && hasChanged(supa.from('service_schedules').update({ active: false }).eq('id', id).select('id'))
}

publish({ initServices })
