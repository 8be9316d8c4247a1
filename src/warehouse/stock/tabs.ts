import { $ } from '../../core/page'

export function wireTabs(): void {
  $('wh-tabs')!.addEventListener('click', ({ target }) => {
    const tab = (target as Element).closest<HTMLElement>('[data-tab]')
    if (tab) openTab(tab.dataset.tab!)
  })
  openTab('stock')
}

/** Shows one pane of the warehouse and hides the others. */
export function openTab(name: string): void {
  const bar = $('wh-tabs')!
  for (const tab of bar.querySelectorAll<HTMLButtonElement>('[data-tab]')) {
    const chosen = tab.dataset.tab === name
    tab.disabled = false
    tab.ariaPressed = String(chosen)
    // On a phone the bar is wider than the screen.
    if (chosen) bar.scrollLeft = tab.offsetLeft - (bar.clientWidth - tab.offsetWidth) / 2
  }
  for (const pane of $('view-warehouse')!.querySelectorAll<HTMLElement>('[data-pane]')) {
    pane.hidden = pane.dataset.pane !== name
    // Where the bar stays on the screen, the pane begins below it.
    const covered = $('wh-bar')!.getBoundingClientRect().bottom - pane.getBoundingClientRect().top
    if (!pane.hidden && covered > 0) scrollBy(0, -covered)
  }
}
