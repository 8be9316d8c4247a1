/*
 * Offers a history button as markup and opens the timeline when one is clicked. The button carries
 * its record in `data-activity`, which `readTrigger` takes apart again.
 */
import { html, type Markup } from '../../core/html'
import { publish } from '../../core/namespace'
import { readTrigger } from './entry'
import { activityTimeline } from './timeline'

declare module '../../core/namespace' {
  interface Namespace {
    activityTimeline?: typeof activityTimeline
    activityBtn?: typeof activityBtn
  }
}

/** A button that shows the history of a record, wherever it stands. */
export function activityBtn(module: string, recordId: string, label = ''): Markup {
  // The first two colons part the fields, so `module` and `recordId` must hold none themselves.
  return html`<button type="button" class="mini" title="See who created, edited, printed, emailed or paid this record" data-activity="${module}:${recordId}:${label ?? ''}"><i data-ic=clock></i>Activity</button>`
}

publish({ activityTimeline, activityBtn })
// Listening on the document also serves buttons drawn later.
document.addEventListener('click', (event) => {
  const trigger = (event.target as Element).closest<HTMLElement>('[data-activity]')
  if (!trigger) return
  event.preventDefault()
  activityTimeline(...readTrigger(trigger.dataset.activity ?? ''))
})
