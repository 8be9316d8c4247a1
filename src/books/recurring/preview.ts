/*
 * Draws a template's next invoice into a pane of the page, as a draft with a placeholder for its
 * number, and empties the pane again when it is closed.
 */
import { today10 } from '../../core/format'
import { draw, html, safe } from '../../core/html'
import { pictured } from '../../core/label'
import { $ } from '../../core/page'
import { run } from '../../shell/areas'
import { divisionName } from './divisions'
import { invoiceFor, type Template } from './template'

/** Shows the next invoice as the customer will get it. */
export async function preview(template: Template): Promise<void> {
  const day = template.next_run ?? today10()
  const invoice = invoiceFor(template, '(preview — auto-numbered on run)', day)
  // The spread comes first, so that these two values replace those of the invoice.
  const paper = await run('invoiceHTML', { ...invoice, due_on: null, status: 'draft' })
  const pane = $('rec-preview')!
  draw(
    pane,
    html`<header class="hello"><h2 tabindex="-1">Preview — ${pictured(divisionName(template.category) || 'recurring invoice')}</h2>
      <button type="button" class="btn quiet">Close preview</button></header>
      ${paper ? safe(paper) : '(preview unavailable)'}`,
  )
  pane.hidden = false
  // Each drawing brings a new button, so its listener is added afterwards.
  pane.querySelector('button')!.addEventListener('click', () => {
    pane.hidden = true
    pane.replaceChildren()
  })
  pane.scrollIntoView({ block: 'start' })
  // Focus needs a pane that is no longer hidden and the heading's `tabindex`; `preventScroll`
  // leaves the position just scrolled to.
  pane.querySelector('h2')!.focus({ preventScroll: true })
}
