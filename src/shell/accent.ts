import { forget, keep, recall } from '../core/memory'

const KEY = 'wf_accent'
const COLOUR = /^#(?:[\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/i

/** Gives the whole application the business's colour. Anything that isn't a colour brings the product's own back. */
export function setAccent(colour: string | null | undefined, persist = true): void {
  const { style } = document.documentElement
  const accent = (colour ?? '').trim()
  if (!COLOUR.test(accent)) {
    style.removeProperty('--accent')
    style.removeProperty('--ic')
    forget(KEY)
    return
  }
  style.setProperty('--accent', accent)
  style.setProperty('--ic', accent)
  if (persist !== false) keep(KEY, accent)
}

export function restoreAccent(): void {
  const kept = recall(KEY)
  if (kept) setAccent(kept, false)
}
