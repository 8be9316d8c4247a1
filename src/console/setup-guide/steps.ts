/*
 * Turns the settings and the counted progress of a business into the list of setup steps, each
 * with its state, its reason and the place where it is done. Nothing is read or stored here, so
 * the same input gives the same list. The steps always come in full and in this order; leaving out
 * those that a console can't show is up to the caller.
 */
import type { SettingsRow } from '../../business/settings'
import type { Progress, Step } from '../home/first-steps'

/** The steps in the order in which each one feeds the next. */
export function setupSteps(settings: Partial<SettingsRow>, progress: Progress): Step[] {
  const { priced, customers, reachable, people, takes_jobs } = progress
  // The name and the industry count as done once they are filled in, customers and crew from the
  // first one on, and prices from the third: with priced at 2 the step stays open and reads "(2
  // priced)". With 3 customers of whom 2 are reachable the label ends in "(3, 2 with a phone)",
  // and with none it has no bracket. The guide recognises the last step by its field mkt-trades,
  // so the two must change together.
  return [
    {
      done: Boolean(settings.business_name),
      label: 'Name your business',
      why: 'Your name goes on every invoice, text and printed record — blank settings make everything look unfinished.',
      view: 'view-settings',
      field: 'cset-name',
      action: 'Open settings',
    },
    {
      done: Boolean(settings.industry_pack),
      label: 'Pick your industry',
      why: "Renames the whole app into your trade's language and pre-loads your service list.",
      view: 'view-settings',
      field: 'set-industry',
      action: 'Choose industry',
    },
    {
      done: priced >= 3,
      label: `Price your services (${priced} priced)`,
      why: 'The catalog is the pricing brain — visit types, estimates and one-tap invoices all pull rates from it.',
      view: 'view-items',
      action: 'Open catalog',
    },
    {
      done: customers > 0,
      label: `Add your first customers${customers ? ` (${customers}, ${reachable} with a phone)` : ''}`,
      why: 'With a phone on file (and their OK to text), clients get the “on our way” updates automatically.',
      view: 'view-customers',
      creates: true,
      action: 'Add customers',
    },
    {
      done: people > 0,
      label: 'Invite your crew',
      why: "Workers get their day, one-tap visit updates, the time clock and their pay — so nobody has to ask what they're owed.",
      view: 'view-team-workers',
      creates: true,
      action: 'Invite crew',
    },
    {
      done: takes_jobs,
      label: 'Accept homeowner jobs',
      why: 'Homeowners post jobs on the Wrenfold marketplace. Seeing a job and showing interest are free; a published fee is paid only when the homeowner picks you, and Settings shows what it is. Set your trades and area, then accept.',
      view: 'view-settings',
      field: 'mkt-trades',
      action: 'Open settings',
    },
  ]
}
