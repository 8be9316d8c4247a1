import { PHASES } from '../../business/constants'
import { html, type Markup } from '../../core/html'
import type { Job } from '../context'

/** A job over the rows that belong to it. One that nobody has moved on is in its first phase. */
export function jobHead({ id, name, phase, address }: Job, columns: number): Markup {
  return html`<tr class="grp-hd"><td colspan="${columns}"><div>
    <span><b data-no-tr>${name}</b><small>Phase ${phase || 1}: ${PHASES[phase || 1]}${address && ` · ${address}`}</small></span>
    <button type="button" class="btn quiet icon-only" data-chat-job="${id}" title="Job chat" aria-label="Job chat of ${name}"><i data-ic=chat></i></button>
  </div></td></tr>`
}
