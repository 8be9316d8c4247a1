import type { FormPage } from '../core/lists/form-page'
import { WF } from '../core/namespace'

/** The buttons that come with a form speak the words of the industry, like what the page's own markup says. */
export function speakTrade({ addBtn }: FormPage): void {
  for (const part of [addBtn, addBtn.nextElementSibling as HTMLElement]) part.dataset.termScope = ''
  WF._applyTerminology?.(addBtn.parentElement!)
}
