import { publish } from '../../core/namespace'
import { $ } from '../../core/page'
import { keepUpToDate } from '../../core/up-to-date'
import { lazyView } from '../../core/views'
import { crew } from './crew'
import { renderSchedule, schedule } from './schedule'
import { sendLeftPhotos } from './stop-actions'
import { renderVisits, visits as stops } from './stops'

/** Where a crew member goes: the jobs of the day, and the round of recurring services. */
const visits = { renderSchedule, renderVisits }

declare module '../../core/namespace' {
  interface Namespace extends Partial<typeof visits> {}
}

publish(visits)
// A phone that knows its person shows them where to go before the backend has answered.
const person = crew().user?.id
if (person) {
  lazyView('view-schedule', () => schedule.open(person))
  lazyView('view-visits', () => stops.open(person))
  sendLeftPhotos()
}
keepUpToDate({ place: () => $('view-visits'), counted: true, again: renderVisits })
