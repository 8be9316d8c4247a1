import { html, type Markup } from '../../core/html'

export type Tile = [label: string, value: unknown, about?: string | false]

export const tiles = (all: Tile[]): Markup =>
  html`<div class="cards steps">${all.map(([label, value, about]) => html`<div class="tile"><span>${label}</span><b>${value ?? '—'}</b><small>${about}</small></div>`)}</div>`

/** How much of something came this far. Of nothing there is no part. */
export function percent(part: number | null | undefined, whole: number | null | undefined): string {
  return whole && part != null ? `${Math.round((100 * part) / whole)}%` : '—'
}
