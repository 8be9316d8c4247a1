import { isHalfDone, isMoreThanWords, lostWithPage } from '../core/half-done'
import { draw, html } from '../core/html'
import { tab } from '../core/memory'
import { entered } from '../core/number-fields'
import { noticeBoard } from '../core/page'

declare global {
  interface Window {
    __wfSwWatch?: boolean
  }
}

/** A field that somebody had typed in, as the page of the new release finds it. */
export interface Typed {
  /** Empty where the words aren't put back, but shown. */
  id: string
  label: string
  entry: string | boolean
}

const MOVED = 'wf_sw_reloaded'
export const TYPED = 'wf_typed_before'
const LOOK_AGAIN = 3000
/** Two servers may have different releases for a while: no page goes back and forth between them. */
const REST = 60_000

let looking: ReturnType<typeof setInterval> | undefined
let lastAsked = Number.NEGATIVE_INFINITY

/**
 * Moves an open page to a new release, as soon as nothing on it is half done. A worker brings it, or the backend doesn't know any
 * more what the page asks for. The worker that comes with a device's first visit takes over as well, and brings nothing new.
 */
export function followReleases(): void {
  if (window.__wfSwWatch) return
  window.__wfSwWatch = true
  if (tab.recall(TYPED)) void import('./typed-before').then(({ putBack }) => putBack())
  let isFirst = !navigator.serviceWorker?.controller
  navigator.serviceWorker?.addEventListener('controllerchange', () => {
    if (!isFirst) follow()
    isFirst = false
  })
  for (const event of ['wrenfold:unknown', 'vite:preloadError']) window.addEventListener(event, lookForRelease)
}

async function lookForRelease(): Promise<void> {
  if (performance.now() - lastAsked < REST) return
  lastAsked = performance.now()
  if (await isOld().catch(() => false)) follow()
}

/** The script that a page begins with has another name in each release that changes it. */
async function isOld(): Promise<boolean> {
  const script = document.querySelector('script[type="module"][src]')?.getAttribute('src')
  const page = await fetch(window.location.pathname, { cache: 'no-store' })
  return page.ok && Boolean(script) && !(await page.text()).includes(script!)
}

function follow(): void {
  if (looking) return
  looking = setInterval(moveWhenFree, LOOK_AGAIN)
  moveWhenFree()
}

function moveWhenFree(): void {
  const moved = Number(tab.recall(MOVED))
  if (Date.now() - moved < REST) return
  if (isHalfDone()) offerMove()
  else move()
}

function move(): void {
  clearInterval(looking)
  tab.keep(MOVED, String(Date.now()))
  // Without a note of this reload there could be one after another.
  if (tab.recall(MOVED)) window.location.reload()
}

/** What was typed can go along. For everything else the page waits. */
function offerMove(): void {
  const board = noticeBoard('wf-toasts')
  let button = board.querySelector<HTMLButtonElement>('[data-move]')
  if (!button) {
    const notice = document.createElement('div')
    notice.className = 'toast'
    draw(
      notice,
      html`<span>Wrenfold has a new release. This page moves to it once what you have begun is saved.</span><button type="button" data-move>Move now</button>`,
    )
    board.append(notice)
    button = notice.querySelector('button')!
    button.addEventListener('click', () => {
      takeAlong()
      move()
    })
  }
  button.hidden = isMoreThanWords()
}

function takeAlong(): void {
  const entries = lostWithPage().map((field): Typed => {
    const ticked = field instanceof HTMLInputElement && ['checkbox', 'radio'].includes(field.type)
    const label = field.labels?.[0]?.textContent?.trim() || field.ariaLabel || ''
    // Within 'data-record' and in dialogs the same field may be about another record by then.
    const id = field.closest('dialog, [data-record]') ? '' : field.id
    return { id, label, entry: ticked ? field.checked : entered(field) }
  })
  tab.keep(TYPED, JSON.stringify(entries))
}
