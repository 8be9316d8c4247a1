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

/** Lets a field take what a chosen customer brings. It goes with them when another one is chosen; what somebody typed stays. */
export function bringing(brought = ''): (field: HTMLInputElement | null, text: string) => void {
  return (field, text) => {
    if (!field || (field.value && field.value !== brought)) return
    field.value = text
    brought = text
  }
}

interface Choice {
  value: string
  label: string
}

/** What a record says now stays a choice in its form, though the page may not know it: it may be new, or gone. */
export function keeping(now: string | null | undefined, choices: Choice[]): Choice[] {
  return !now || choices.some(({ value }) => value === now) ? choices : [...choices, { value: now, label: 'As before' }]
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
