/*
 * Turns a row of buttons into tabs over the page's views. A press on a tab, a link to a view and a
 * call of window.__showView all end in the same inner function, which marks the tab, shows its
 * views, runs their loaders and scrolls back to the top.
 */
import { WF } from '../../core/namespace'
import { hasView } from '../../core/page'
import { markCurrent } from '../../shell/side-menu'

/** Each tab shows the sections that its `data-secs` names, and opens first what leads to one of them from elsewhere. */
export function wireTabs(bar: HTMLElement): void {
  const tabs = [...bar.querySelectorAll('button')].filter((tab) => sectionsOf(tab).length > 0)
  for (const tab of bar.querySelectorAll('button')) tab.hidden = !tabs.includes(tab)
  // One tab alone offers no choice, so the bar goes, but its sections still open at the end.
  bar.hidden = tabs.length < 2
  const show = (shown: HTMLButtonElement) => {
    for (const tab of tabs) markCurrent(tab, tab === shown)
    const sections = sectionsOf(shown)
    for (const view of document.querySelectorAll('.view')) view.classList.toggle('active', sections.includes(view.id))
    for (const section of sections) WF._runViewLoaders?.(section)
    shown.scrollIntoView({ block: 'nearest', inline: 'center' })
    window.scrollTo(0, 0)
  }
  bar.addEventListener('click', ({ target }) => {
    const tab = (target as Element).closest('button')
    if (tab) show(tab)
  })
  const showView = (view: string) => {
    // A view that no tab names leaves the page as it is.
    const tab = tabs.find((one) => sectionsOf(one).includes(view))
    if (tab) show(tab)
  }
  window.__showView = showView
  document.addEventListener('click', (event) => {
    const link = (event.target as Element).closest<HTMLAnchorElement>('a[href^="#view-"]')
    if (!link) return
    event.preventDefault()
    showView(link.hash.slice(1))
  })
  if (tabs[0]) show(tabs[0])
}

function sectionsOf(tab: HTMLElement): string[] {
  return (tab.dataset.secs ?? '').split(',').filter(hasView)
}
