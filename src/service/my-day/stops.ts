/*
 * Shows a worker's round as a list of cards under a summary of today's route, and connects the
 * cards to their actions. The round is read from what the phone knows, drawn, refreshed from the
 * backend and drawn again; the same path runs after an action. Stops are worked out from the round
 * whenever they are needed, and a tap finds its stop by the key on the card. Drawing holds back
 * while somebody types or has the camera open, because new markup would take away the field in
 * use.
 */
import { isOpen, isPlanned } from '../../business/visits/planned'
import { hydratePhotos } from '../../core/device/photos'
import { directionsTo } from '../../core/device/position'
import { html, type Markup } from '../../core/html'
import { $, setBadge } from '../../core/page'
import { view } from '../../core/view'
import { crew } from './crew'
import { drawChanged } from './draw-changed'
import { hasRound, knownRound, type Round, refreshRound } from './round'
import { type Stop, stopsOf } from './route'
import {
  finishVisit,
  printVisit,
  proofOf,
  skipVisit,
  startVisit,
  takeBefore,
  takeResult,
  tick,
  undoVisit,
} from './stop-actions'
import { stopCard } from './stop-card'

/** As many as the map takes in one link. */
const MOST_STOPS = 10

/** The field that has opened the camera: its photo would be lost with it. */
let taking: Element | null = null

/** The person's recurring visits: the next two weeks, those of today in the order of the drive. */
export const visits = view<Round>({
  id: 'view-visits',
  unread: 'Your visits could not be loaded.',
  read: knownRound,
  draw: show,
  // The listeners sit on the root, which stays, so cards that are drawn later are covered without
  // wiring them.
  wire() {
    const root = $('wv-root')!
    root.addEventListener('click', ({ target }) => {
      // A tap on a label makes the browser click its input as well, and that second click arrives
      // here with the file field as target. A click elsewhere clears the mark.
      taking = (target as Element).matches('[type=file]') ? (target as Element) : null
    })
    root.addEventListener('cancel', () => (taking = null))
    root.addEventListener('input', ({ target }) => {
      const field = target as HTMLTextAreaElement
      // Typed text goes into the proof at once, so that finishing finds it there and the next draw
      // can put it back.
      if (field.matches('textarea')) proofOf(cardOf(field)).notes = field.value
    })
    root.addEventListener('change', ({ target }) => {
      // The camera has answered, so drawing may go on. Of the changes, just those of a checklist
      // box are handled here.
      taking = null
      const stop = (target as Element).matches('.wv-ck') && stopAt(cardOf(target as HTMLElement))
      if (stop) void tick(stop, target as HTMLElement)
    })
  },
  respond: {
    start: then(startVisit),
    finish: then(finishVisit),
    skip: then(skipVisit),
    undo: then(undoVisit),
    record: then(printVisit),
    before: then(takeBefore),
    photo: then(takeResult),
  },
})

/** Shows at once what this phone knows, then what the backend says. */
export async function renderVisits(): Promise<void> {
  // A phone that knows nothing yet would only ask the same twice.
  if (hasRound()) await showKnown()
  // Asked after the known round is on the screen, so a slow connection doesn't leave the page
  // empty.
  await refreshRound()
  await showKnown()
}

/**
 * Loads the view and then sets the badge to the number of planned stops of today or earlier; later
 * days don't count. If the round can't be read, the badge is given null instead of a number.
 */
async function showKnown(): Promise<void> {
  await visits.load()
  const round = await knownRound().catch(() => null)
  setBadge(
    'badge-visits',
    round && stopsIn(round).filter((stop) => isPlanned(stop) && stop.day <= crew().today()).length,
  )
}

/**
 * Wraps an action so that it gets the stop as it stands at the tap. A key that no longer leads to
 * a stop skips the action, but the list is still read and drawn anew.
 */
function then(act: (stop: Stop, control: HTMLElement) => Promise<void>) {
  return async (key: string, _round: Round, control: HTMLElement) => {
    const stop = stopAt(key)
    if (stop) await act(stop, control)
    void renderVisits()
  }
}

const cardOf = (control: HTMLElement) => control.closest<HTMLElement>('[data-id]')!.dataset.id!
/**
 * The order matters to the numbering: stopsOf puts today's open stops in the order of the drive,
 * and route counts them as they come.
 */
const stopsIn = ({ plans, visits: records }: Round) => stopsOf(plans, records, crew().user.id, crew().today())
const stopAt = (key: string) => visits.data && stopsIn(visits.data).find((stop) => stop.key === key)

function show(round: Round): void {
  const root = $('wv-root')!
  const field = document.activeElement
  // Nobody's keyboard closes in the middle of a word; what is new shows the next time.
  const isWriting = root.contains(field) && field!.matches('textarea')
  // A field that has left the page no longer blocks drawing, even if the camera never reported
  // back. Photos are hydrated when the markup did change.
  if (taking?.isConnected || isWriting) return
  if (drawChanged(root, route(round))) void hydratePhotos(root)
}

function route(round: Round): Markup {
  const stops = stopsIn(round)
  const today = crew().today()
  // Filtered from stops without copying, because the card looks for its stop by identity. The
  // third open stop gets step 3; one that is done isn't found, and -1 plus 1 gives 0, which means
  // no number.
  const open = stops.filter((stop) => stop.day === today && isOpen(stop))
  const done = stops.filter((stop) => stop.day === today && stop.record?.status === 'done').length
  if (!stops.length) {
    const none = round.plans.length
      ? 'No visits scheduled in the next 14 days.'
      : 'No recurring visits are assigned to you yet.'
    return html`<section class="panel empty"><p>${none}</p>
      <a class="btn quiet" href="#view-schedule">My schedule →</a></section>`
  }
  const card = (stop: Stop) =>
    stopCard(stop, {
      step: open.indexOf(stop) + 1,
      today: stop.day === today,
      late: stop.day < today,
      proof: proofOf(stop.key),
      waits: round.waiting.has(stop.key),
    })
  return html`${open.length > 0 && way(open, done)}${stops.map(card)}`
}

function way(open: Stop[], done: number): Markup {
  // Stops without an address drop out here but still count in the number to go. With 12 addresses
  // the link takes the first 10 and the note appears; with none there is no link.
  const addresses = open.flatMap(({ plan }) => plan.address || [])
  return html`<section class="panel way"><header><h2><i data-ic=compass></i> Today’s route</h2>
      <p>${open.length} ${open.length === 1 ? 'stop' : 'stops'} to go${done > 0 && ` · ${done} done`}</p></header>
    ${addresses.length > MOST_STOPS && html`<p class="note">Navigate opens the first 10 stops — the rest are listed below.</p>`}
    ${addresses.length > 0 && html`<a class="btn quiet full" href="${directionsTo(...addresses.slice(0, MOST_STOPS))}" target="_blank" rel="noopener"><i data-ic=compass></i>Navigate</a>`}
  </section>`
}
