import { publish } from '../../core/namespace'
import { renderSchedule } from './schedule'
import { renderVisits } from './stops'

/** Where a crew member goes: the jobs of the day, and the round of recurring services. */
const visits = { renderSchedule, renderVisits }

declare module '../../core/namespace' {
  interface Namespace extends Partial<typeof visits> {}
}

publish(visits)
// A phone lies in a pocket for hours, and what waited on it is sent without anybody touching it.
document.addEventListener('visibilitychange', () => document.visibilityState === 'visible' && renderVisits())
window.addEventListener('wrenfold:synced', () => renderVisits())
