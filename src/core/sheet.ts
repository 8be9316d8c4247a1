import { draw, html, type Markup } from './html'
import { pictured } from './label'

export interface SheetAction {
  label: string
  run: () => unknown
  /** Takes something away. */
  danger?: boolean
  /** Begins a new group. */
  apart?: boolean
}

/** Offers what can be done with one record, from the foot of the screen. It closes before the chosen action runs. */
export function openSheet(title: string | Markup, actions: (SheetAction | false | null | undefined)[]): HTMLElement {
  const offered = actions.filter((action): action is SheetAction => Boolean(action))
  const opener = document.activeElement as HTMLElement | null
  const scrim = document.createElement('div')
  scrim.className = 'scrim'
  draw(
    scrim,
    html`<section class="sheet">
      <header><h2>${title}</h2><button type="button" class="btn bare" data-ovclose><i data-ic=close></i>Close</button></header>
      ${offered.map(
        ({ label, danger, apart }, place) => html`${apart && html`<hr>`}
          <button type="button" class="${danger && 'danger'}" data-action="${place}">${pictured(label)}</button>`,
      )}
    </section>`,
  )
  scrim.addEventListener('click', (event) => {
    const target = event.target as Element
    const chosen = target.closest<HTMLElement>('[data-action]')
    if (!chosen && target !== scrim && !target.closest('[data-ovclose]')) return
    scrim.remove()
    opener?.focus()
    if (chosen) offered[Number(chosen.dataset.action)]!.run()
  })
  document.body.append(scrim)
  return scrim
}
