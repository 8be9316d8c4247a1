import { $ } from './page'
import { comeTo } from './up-to-date'
import { completePage, whenWhole } from './whole-page'

type Loader = () => unknown

const waiting = new Map<string, Loader[]>()
const loaded = new Set<string>()
const undrawn = new Map<Element, () => unknown>()

/** Registers what fills a view. It runs when the view is first shown, or now when it is showing already. */
export function lazyView(elementId: string, loader: Loader, condition?: unknown): void {
  if (condition === false) return
  const element = $(elementId)
  if (!element) {
    whenWhole(() => lazyView(elementId, loader))
    return
  }
  const view = element.closest('.view')
  if (view?.id && !loaded.has(view.id) && !view.classList.contains('active')) {
    waiting.set(view.id, [...(waiting.get(view.id) ?? []), loader])
    return
  }
  if (view?.id) loaded.add(view.id)
  run(loader, view?.id ?? '')
}

/**
 * Draws into an element whose view is showing, or else when it is shown next: what takes a phone a moment shouldn't hold up
 * another view.
 */
export function drawWhenShown(element: Element | null, draw: () => unknown): unknown {
  const view = element?.closest('.view')
  if (!element || !view || view.classList.contains('active')) return draw()
  undrawn.set(element, draw)
}

/** Called by the frame each time it shows a view. */
export function runViewLoaders(viewId: string | null | undefined): void {
  if (viewId && $(viewId)?.querySelector(':scope > script')) completePage()
  for (const [element, draw] of undrawn) {
    if (element.closest('.view')?.id !== viewId) continue
    undrawn.delete(element)
    draw()
  }
  if (!viewId) return
  comeTo($(viewId))
  loaded.add(viewId)
  const loaders = waiting.get(viewId) ?? []
  waiting.delete(viewId)
  for (const loader of loaders) run(loader, viewId)
}

/** Hides the side menu's entries of the views and groups in the list and shows all others. */
export function applyHiddenModules(hidden: unknown): void {
  if (!Array.isArray(hidden)) return
  for (const link of document.querySelectorAll<HTMLElement>('.side-menu [data-view]')) {
    const item = link.closest('li')
    if (item && !item.dataset.group) item.style.display = hidden.includes(link.dataset.view) ? 'none' : ''
  }
  for (const group of document.querySelectorAll<HTMLElement>('.side-menu li[data-group]')) {
    group.style.display = hidden.includes(group.dataset.group) ? 'none' : ''
  }
}

function run(loader: Loader, viewId: string): void {
  const failed = (error: unknown) => console.error(`lazyView ${viewId}`, error)
  try {
    Promise.resolve(loader()).catch(failed)
  } catch (error) {
    failed(error)
  }
}
