import { showView } from '../core/page'

/** Shows a view; on a page without the frame, by the link that leads there. */
export function openView(view: string): void {
  if (!showView(view)) document.querySelector<HTMLElement>(`[data-view="${view}"]`)?.click()
}
