import { hydratePhotos } from '../core/device/photos'
import { $ } from '../core/page'

/** Shows the panel of the tab that was pressed. */
export function showTab({ target }: Event): void {
  const chosen = (target as Element).closest<HTMLElement>('[role="tab"]')
  if (!chosen) return
  for (const tab of chosen.parentElement!.querySelectorAll<HTMLElement>('[role="tab"]')) {
    tab.ariaSelected = String(tab === chosen)
    $(tab.getAttribute('aria-controls')!)!.hidden = tab !== chosen
  }
  hydratePhotos($(chosen.getAttribute('aria-controls')!)!)
}

/** Of the chips that narrow a list one is pressed. */
export function wireChips(id: string, redraw: () => void): void {
  $(id)!.addEventListener('click', ({ target }) => {
    const chosen = (target as Element).closest('button')
    if (!chosen) return
    for (const chip of $(id)!.children) chip.ariaPressed = String(chip === chosen)
    redraw()
  })
}

export const chosenChip = (id: string) =>
  $(id)!.querySelector<HTMLElement>('[aria-pressed="true"]')!.dataset.status ?? ''
