/*
 * Draws a single estimate with a bar of buttons above it, and adds the handlers for these buttons
 * to the `actions` that the list shares. A handler passes the estimate's id on to `act`, and its
 * outcome decides whether the preview stays open.
 */
import { hydratePhotos } from '../../core/device/photos'
import { explain } from '../../core/failure'
import { draw, html, type Markup, safe } from '../../core/html'
import { toast } from '../../core/toast'
import { run } from '../../shell/areas'
import { type Action, act } from './actions'
import type { WholeEstimate } from './estimate'
import { actions, operator } from './list'
import { panes } from './pane'
import { wholeEstimate } from './reading'

/** Shows one estimate as its customer gets it. */
export async function showPreview(id: string): Promise<void> {
  // A failed read leaves no estimate after the toast, so no pane is opened.
  const estimate = await wholeEstimate(id).catch(({ message }: Error) =>
    toast(`This estimate could not be opened: ${explain(message)}`),
  )
  const pane = estimate && panes.showSingle()
  if (!pane) return
  draw(pane, html`${actionBar(estimate)}${safe(String((await run('estimateHTML', estimate)) ?? ''))}`)
  // Has to follow the drawing, as it works on what the pane now holds.
  hydratePhotos(pane)
}

/**
 * The buttons find their estimate by the bar's data-id. An invoiced one keeps only back, share and
 * delete.
 */
function actionBar({ id, status }: WholeEstimate): Markup {
  const open = status !== 'invoiced'
  return html`<div class="acts no-print" data-id="${id}">
    <button type="button" class="cat-back" data-do="back">← Back to estimates</button>
    ${open && html`<button type="button" class="btn quiet" data-do="edit"><i data-ic=edit></i>Edit</button>`}
    <button type="button" class="btn quiet" data-do="share"><i data-ic=link></i>Share</button>
    ${open && html`<button type="button" class="btn" data-do="convert">→ Convert to invoice</button>`}
    ${open && !operator.names && html`<button type="button" class="btn quiet" data-do="deposit"><i data-ic=money></i>Deposit</button>`}
    <button type="button" class="btn danger end" data-do="remove"><i data-ic=trash></i>Delete</button>
  </div>`
}

/** After these the estimate is no longer what a preview shows. */
const LEAVING: Action[] = ['convert', 'remove']

const doing = (action: Action) => async (id: string, _listed: unknown, button: HTMLElement) => {
  const isDone = await act(action, { id })
  // The same handlers serve the list's own buttons, where there is no preview to leave.
  if (isDone && LEAVING.includes(action) && button.closest('#est-detail')) panes.showList()
}

// Filled in place, because the table already holds this very object.
Object.assign(actions, {
  view: showPreview,
  back: panes.showList,
  edit: doing('edit'),
  share: doing('share'),
  convert: doing('convert'),
  deposit: doing('deposit'),
  remove: doing('remove'),
} satisfies typeof actions)
