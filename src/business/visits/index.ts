import { publish } from '../../core/namespace'
import { visitChecklist } from './checklist'
import { frequencyLabel, upcomingVisits } from './dates'

/**
 * The visits of service plans, for the office and the crew. They are worked out from the plans and never stored ahead: a row
 * stands for a visit once something happened to it.
 */
const visits = {
  _upcomingVisits: upcomingVisits,
  _freqLabel: frequencyLabel,
  _visitChecklistHtml: visitChecklist,
}

type Visits = typeof visits

declare module '../../core/namespace' {
  interface Namespace extends Partial<Visits> {}
}

declare module '../../core/device' {
  interface VisitDates {
    upcoming?: typeof upcomingVisits
    freqLabel?: typeof frequencyLabel
  }
}

publish(visits)
window.__wrenfoldSvc = Object.assign(window.__wrenfoldSvc ?? ({} as NonNullable<typeof window.__wrenfoldSvc>), {
  upcoming: upcomingVisits,
  freqLabel: frequencyLabel,
})
