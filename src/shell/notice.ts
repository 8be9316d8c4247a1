import { tab } from '../core/memory'
import { toast } from '../core/toast'

const KEY = 'wf_notice'

/** What a page on the way to a console has to tell, since nobody stays there to read it. */
export function leaveNotice(text: string): void {
  tab.keep(KEY, text)
}

export function dropNotice(): void {
  tab.forget(KEY)
}

export function showNotice(): void {
  const text = tab.recall(KEY)
  if (!text) return
  tab.forget(KEY)
  toast(text)
}
