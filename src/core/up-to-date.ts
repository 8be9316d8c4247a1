/** Something on the page that was read from the backend and can be read again. */
export interface Reading {
  place(): HTMLElement | null | undefined
  /** When it was last begun to be read, by the page's own clock. */
  readonly begun?: number
  /** What goes on by itself is also read every so many milliseconds while somebody looks at it. */
  readonly every?: number | undefined
  /** The menu counts what is in it, also while nobody looks at it. */
  readonly counted?: boolean | undefined
  /** Reads it, unless it is just doing that. */
  again(): unknown
}

/** Of several notices in a row, or of a connection that flickers, the last one counts. */
const SETTLED = 400

/** What was read while the page started is not read again when its view is shown first. */
const FRESH = 5000

const readings = new Set<Reading>()
/** The views that somebody looks at, and when the others were left. */
const shown = new Set<Element>()
const leftAt = new WeakMap<Element, number>()
let lastNews = 0
let coming: ReturnType<typeof setTimeout> | undefined

/**
 * Keeps something as the backend has it: it is read again when somebody comes to it, when a notice tells that something has
 * happened, when the signal is back, and when the page is taken up again after a while. What nobody looks at waits until
 * somebody does.
 */
export function keepUpToDate(reading: Reading): void {
  readings.add(reading)
  if (reading.every) setInterval(() => readOld(document.body, [reading]), reading.every)
}

/** When the page last learned that the backend has something new. What was read earlier may lack it. */
export function newsAt(): number {
  return lastNews
}

/** Something has happened that the page may not show yet. */
export function hearNews(): void {
  lastNews = performance.now()
  clearTimeout(coming)
  coming = setTimeout(readOld, SETTLED)
}

/** Called when a view is shown. */
export function comeTo(view: Element | null): void {
  if (!view) return
  const now = performance.now()
  for (const before of shown) {
    if (before.classList.contains('active')) continue
    shown.delete(before)
    leftAt.set(before, now)
  }
  shown.add(view)
  const since = Math.max(leftAt.get(view) ?? 0, lastNews, now - FRESH)
  readOld(
    view,
    [...readings].filter(({ begun = 0 }) => begun < since),
  )
}

/** Reads again what is seen. */
function readOld(within: Element = document.body, some: Iterable<Reading> = readings): void {
  // Without signal the last answer stays; its return is the next occasion.
  if (!navigator.onLine || document.visibilityState === 'hidden') return
  for (const reading of some) {
    const place = reading.place()
    if (place && within.contains(place) && (reading.counted || isSeen(place))) reading.again()
  }
}

function isSeen(place: HTMLElement): boolean {
  const view = place.closest('.view')
  return view ? view.classList.contains('active') : place.checkVisibility()
}

globalThis.window?.addEventListener('online', hearNews)
globalThis.window?.addEventListener('wrenfold:synced', hearNews)
// Amounts and dates are written in the language of the page.
globalThis.window?.addEventListener('wrenfold:langchange', hearNews)
globalThis.document?.addEventListener('visibilitychange', () => readOld())
