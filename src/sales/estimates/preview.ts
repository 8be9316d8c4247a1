import { hydratePhotos } from '../../core/device/photos'
import { draw, html, type Markup, safe } from '../../core/html'
import { $ } from '../../core/page'
import { toast } from '../../core/toast'
import { run } from '../../shell/areas'
import { type Action, act } from './actions'
import type { WholeEstimate } from './estimate'
import { panes } from './pane'
import { wholeEstimate } from './reading'
import { operator } from './table'

/** Shows one estimate as its customer gets it. */
export async function showPreview(id: string): Promise<void> {
  const estimate = await wholeEstimate(id).catch(() => null)
  if (!estimate) return toast('This estimate could not be opened. Check your connection, then try again.')
  const pane = panes.showSingle()
  if (!pane) return
  draw(pane, html`${actionBar(estimate)}${safe(String((await run('estimateHTML', estimate)) ?? ''))}`)
  hydratePhotos(pane)
}

function actionBar({ id, status }: WholeEstimate): Markup {
  const open = status !== 'invoiced'
  return html`<div class="acts no-print" data-estimate="${id}">
    <button type="button" class="cat-back" data-do="back">← Back to estimates</button>
    ${open && html`<button type="button" class="btn quiet" data-do="edit"><i data-ic=edit></i>Edit</button>`}
    <button type="button" class="btn quiet" data-do="share"><i data-ic=link></i>Share</button>
    ${open && html`<button type="button" class="btn" data-do="convert">→ Convert to invoice</button>`}
    ${open && !operator.names && html`<button type="button" class="btn quiet" data-do="deposit"><i data-ic=money></i>Deposit</button>`}
    <button type="button" class="btn danger end" data-do="remove"><i data-ic=trash></i>Delete</button>
  </div>`
}

/** After these the estimate is no longer what the preview shows. */
const LEAVING = ['convert', 'remove']

/** Answers the buttons over a single estimate. */
export function answerPreview(): void {
  $('est-detail')?.addEventListener('click', async ({ target }) => {
    const button = (target as Element).closest<HTMLElement>('[data-do]')
    const id = button?.closest<HTMLElement>('[data-estimate]')?.dataset.estimate
    if (!id) return
    const name = button!.dataset.do!
    if (name === 'back') return panes.showList()
    if ((await act(name as Action, { id })) && LEAVING.includes(name)) panes.showList()
  })
}
