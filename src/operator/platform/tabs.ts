import { $ } from '../../core/page'

type Tabs = Record<string, () => unknown>

let openers: Tabs = {}

/** Shows one pane of the platform at a time. What is in it is read whenever somebody comes to it. */
export function wireTabs(tabs: Tabs): void {
  openers = tabs
  $('platform-tabs')!.addEventListener('click', ({ target }) => {
    const tab = (target as Element).closest<HTMLElement>('[data-tab]')
    if (tab) openTab(tab.dataset.tab!)
  })
}

export function openTab(name: string): void {
  for (const tab of $('platform-tabs')!.querySelectorAll<HTMLElement>('[data-tab]')) {
    tab.ariaPressed = String(tab.dataset.tab === name)
  }
  for (const pane of $('view-platform')!.querySelectorAll<HTMLElement>('[data-pane]')) {
    pane.hidden = pane.dataset.pane !== name
  }
  openers[name]!()
}
