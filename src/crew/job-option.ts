import { html, type Markup } from '../core/html'
import type { Job } from './context'

/** A job to choose. The mark says that its place is known; a list can't draw icons, so people see the name alone. */
export function jobOption({ id, name, lat }: Job): Markup {
  return html`<option value="${id}" label="${name}">${name}${lat != null && ' 📍'}</option>`
}
