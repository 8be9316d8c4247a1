import { supa } from './client'
import { isHalfDone } from './half-done'
import { hearNews } from './up-to-date'

type Tables = Pick<Set<string>, 'has'>
type Listener = (tables: Tables, business: string) => unknown

/** What was told to nobody may have been about anything. */
const ANY: Tables = { has: () => true }

/** The first news are passed on at once, what follows together after a rest: a busy crew would keep every page reading. */
const REST = 10_000
/** All phones of a crew hear at the same moment. Each waits up to so long, by chance, or the backend would have all of them at once. */
const APART = 5000
const LOOK_AGAIN = 1000

const listeners = new Set<Listener>()
const changed = new Set<string>()
let hasMissed = false
let followed = ''
let apart = 0
let passedOn = Number.NEGATIVE_INFINITY
let coming: ReturnType<typeof setTimeout> | undefined

/** Hears in which tables the business's records have changed. What is on the screen is read again once all have answered. */
export function onNews(listener: Listener): void {
  listeners.add(listener)
}

/** Keeps the page as others of the business change it: `ofCrew` where it is one of many phones. */
export function followNews(business: string, { ofCrew = false } = {}): void {
  followed = business
  apart = ofCrew ? APART : 0
  let hadSignal = false
  const catchUp = () => {
    hasMissed = true
    hear([])
  }
  supa
    .channel(`news-${business}`)
    .on('broadcast', { event: 'news' }, ({ payload }) => hear(payload.tables))
    .on('broadcast', { event: 'rights' }, loadAnew)
    // What happened while the line was down was told to nobody.
    .subscribe((status) => {
      if (status !== 'SUBSCRIBED') return
      if (hadSignal) catchUp()
      hadSignal = true
    })
  // Neither was what happened after a token had run out, as on a device that slept.
  supa.auth.onAuthStateChange((event) => event === 'TOKEN_REFRESHED' && catchUp())
}

function hear(tables: string[]): void {
  for (const table of tables) changed.add(table)
  const rest = Math.max(0, passedOn + REST - performance.now())
  if (!coming) coming = setTimeout(passOn, rest + Math.random() * apart)
}

async function passOn(): Promise<void> {
  coming = undefined
  passedOn = performance.now()
  const news = hasMissed ? ANY : new Set(changed)
  hasMissed = false
  changed.clear()
  await Promise.allSettled([...listeners].map((listener) => listener(news, followed)))
  hearNews()
}

/** Somebody has other rights now than the page was made for: what they may no longer read would look like nothing. */
function loadAnew(): void {
  const looking = setInterval(() => {
    if (isHalfDone()) return
    clearInterval(looking)
    window.location.reload()
  }, LOOK_AGAIN)
}
