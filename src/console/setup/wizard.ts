/*
 * Runs the setup of a business as a dialog over the console. setUpBusiness opens a view, begin
 * builds the one Setup object that all steps share, and the responders change it and draw from it.
 * Moving on goes through next, which collects the fields, checks the step and either shows the
 * following one or saves. A successful save reloads the page; a failed one keeps the answers and,
 * from the second time on, offers to leave without saving.
 */
import { supa } from '../../core/client'
import { isConnectionLost } from '../../core/failure'
import { draw, html } from '../../core/html'
import { showModal } from '../../core/modal'
import { $, say } from '../../core/page'
import { asJpeg } from '../../core/picture'
import { view } from '../../core/view'
import { areas, otherTrades, tickedTrades } from './about-business'
import { addPlace, type Credential, firstAnswers, type Known } from './answers'
import type { Words } from './english'
import { ALL_STEPS, drawAgain, drawSetup, form, showStep, takeEntered } from './frame'
import { furtherTrades } from './homeowner-jobs'
import { jobsWanted } from './jobs-wanted'
import { type PlaceList, placeTags } from './places'
import { goOnWithout, save } from './save'
import { type Setup, toggle, wordsOf } from './setup'

declare global {
  interface Window {
    /** Whether the owner is setting up their business. */
    __bizSetup?: boolean
  }
}

/** As many characters as the backend takes of a photo. */
const LARGEST_PHOTO = 2_900_000

const wizard = view<Setup>({
  id: 'biz-setup',
  ofRecord: true,
  read: begin,
  draw: drawSetup,
  wire,
  respond: {
    next: (_id, setup) => next(setup),
    // The first step has no "back" button, so the step can't fall below 1.
    back(_id, setup) {
      takeEntered(setup)
      showStep(setup, setup.step - 1)
    },
    // What was typed here is not meant.
    skip: (_id, setup) => showStep(setup, setup.step + 1),
    language(_id, setup) {
      setup.lang = setup.lang === 'fr' ? 'en' : 'fr'
      tellLanguage(setup)
      drawAgain(setup)
    },
    again: (_id, setup) => drawAgain(setup),
    // Saves straight from step 4, which has no fields to collect.
    no(_id, setup) {
      setup.answers.wantsJobs = false
      return finish(setup)
    },
    leave: (_id, setup) => leave(setup.failures.at(-1)),
    later: () => leave('later'),

    addArea: (_id, setup, field) => add(setup, 'service_areas', field as HTMLInputElement),
    dropArea: (_id, setup, { dataset }) => drop(setup, 'service_areas', dataset.value!),
    addCity: (_id, setup, field) => add(setup, 'jobCities', field as HTMLInputElement),
    dropCity: (_id, setup, { dataset }) => drop(setup, 'jobCities', dataset.value!),
    tickTrade(_id, setup, box) {
      toggle(setup.answers.otherTrades, box)
      draw($('bs-others'), tickedTrades(setup))
    },
    dropTrade(_id, setup, { dataset }) {
      setup.answers.otherTrades.delete(dataset.value!)
      drawAgain(setup)
    },
    photo: (_id, setup, field) => attach(setup, field as HTMLInputElement),
    dropPhoto(_id, setup, { dataset }) {
      delete setup.answers.photos[dataset.value as Credential]
      drawAgain(setup)
    },
    ...jobsWanted,
  },
})

export interface State {
  eligible: boolean
  needs_setup: boolean
  lang?: string | null
  business?: Known
}
/**
 * Hands what the backend knows to begin, which takes no arguments; it must be set before the view
 * opens.
 */
let state: State

/** Asks the owner about their business, over the whole page. Without the trades to choose from it waits for another day. */
export async function setUpBusiness(known: State, owner: string): Promise<void> {
  state = known
  const page = document.createElement('dialog')
  page.id = 'biz-setup'
  // It speaks its own languages.
  page.dataset.noTr = ''
  // The dialog has to be in the document before opening, since drawSetup looks it up by its id.
  document.body.append(page)
  await wizard.open(owner)
  // Without data the reading failed. The dialog goes unseen, and __bizSetup stays unset.
  if (!wizard.data) return page.remove()
  window.__bizSetup = true
  tellLanguage(wizard.data)
  showModal(page)
}

async function begin(): Promise<Setup> {
  // Somebody is answering it: the page reads again by itself, and would begin anew.
  if (wizard.data) return wizard.data
  const { data: trades } = await supa
    .from('marketplace_trades')
    .select('key, label_en, label_fr')
    .eq('active', true)
    .order('sort')
    .throwOnError()
  // A stored language wins; the browser's, such as "fr-CA", decides only when none is stored.
  const speaksFrench = state.lang === 'fr' || (!state.lang && /^fr/i.test(navigator.language))
  return {
    lang: speaksFrench ? 'fr' : 'en',
    country: state.business?.country,
    answers: firstAnswers(state.business),
    trades,
    services: new Map(),
    step: knowsWho(state.business) ? 2 : 1,
    failures: [],
    search: '',
    addsTrade: false,
  }
}

/** What the sign-up has asked isn't asked again; "Back" leads there. */
const knowsWho = ({ business_name, contact_name, phone }: Known = {}) => Boolean(business_name && contact_name && phone)

/** Nobody waits for it. */
function tellLanguage({ lang }: Setup): void {
  // The client sends a request only once then is called, so the empty call is needed.
  supa.rpc('business_setup_start', { p_lang: lang }).then()
}

async function next(setup: Setup): Promise<void> {
  takeEntered(setup)
  const { step, answers } = setup
  const empty = [...form().querySelectorAll<HTMLInputElement>('[required]')].find(({ value }) => !value.trim())
  // Keyed by step. Steps 3 and 4 have no entry and so lack nothing.
  const lacks: Record<number, keyof Words | false | undefined> = {
    1: empty && 'needBiz',
    2: empty && 'needWhere',
    5: answers.jobServices.size === 0 && 'needWork',
    6: answers.jobCities.length === 0 && 'needArea',
    7: !answers.acceptsTerms && 'needTerms',
  }
  const problem = lacks[step]
  if (problem) {
    say('bs-msg', String(wordsOf(setup)[problem]), 'err')
    empty?.focus()
  } else if (step === ALL_STEPS) await finish(setup)
  else showStep(setup, step + 1)
}

async function finish(setup: Setup): Promise<void> {
  const words = wordsOf(setup)
  say('bs-msg', words.saving)
  const failure = await save(setup)
  // Undefined stands for success, where the page is already reloading.
  if (failure === undefined) return
  setup.failures.push(failure)
  say('bs-msg', `${words.failed} ${isConnectionLost(failure) ? words.dropped : failure}`, 'err')
  const main = $('bs-next')
  // Step 4 has no such button; there "no" itself is pressed again.
  if (main) main.textContent = words.retry
  if (setup.failures.length < 2) return
  draw(
    $('bs-way-out'),
    html`<button type="button" class="btn quiet" id="bs-out" data-do="leave">${words.escape}</button><p class="note">${words.escapeNote}</p>`,
  )
}

/**
 * The reason ends up in the backend's note: "later", or the last failure.
 */
async function leave(reason?: string): Promise<void> {
  await goOnWithout(reason)
  const page = $<HTMLDialogElement>('biz-setup')!
  page.close()
  page.remove()
  window.__bizSetup = false
}

function add(setup: Setup, list: PlaceList, field: HTMLInputElement): void {
  // Changes the list in place, unlike drop, which assigns a new one.
  addPlace(setup.answers[list], field.value)
  field.value = ''
  drawPlaces(setup, list)
}

function drop(setup: Setup, list: PlaceList, place: string): void {
  const { answers } = setup
  answers[list] = answers[list].filter((other) => other !== place)
  drawPlaces(setup, list)
  // The pressed button vanishes with its tag, and the focus would be lost with it.
  $(list === 'jobCities' ? 'bs-city-add' : 'bs-area-add')!.focus()
}

/** Nothing else, so that the field keeps the phone's keyboard. */
function drawPlaces(setup: Setup, list: PlaceList): void {
  if (list === 'jobCities') draw($('bs-chips'), placeTags(setup, list))
  else draw($('bs-areas'), areas(setup))
}

async function attach(setup: Setup, field: HTMLInputElement): Promise<void> {
  const file = field.files?.[0]
  // No file, or one that can't be converted, leaves the answers as they are.
  const photo = file && (await asJpeg(file, 1400, 0.75).catch(() => undefined))
  if (!photo) return
  // Counts the characters of the converted text, not the bytes of the file.
  if (photo.length > LARGEST_PHOTO) return say('bs-msg', wordsOf(setup).photoBig, 'err')
  setup.answers.photos[field.dataset.value as Credential] = photo
  drawAgain(setup)
}

function wire(page: HTMLElement): void {
  page.addEventListener('submit', (event) => event.preventDefault())
  page.addEventListener('input', ({ target }) => {
    const setup = wizard.data
    if (!setup || !(target instanceof HTMLInputElement) || target.type !== 'search') return
    setup.search = target.value
    // Two steps have a search, the second and the fifth. Only the results are drawn, so the field
    // keeps its caret.
    draw($('bs-found'), setup.step === 2 ? otherTrades(setup) : furtherTrades(setup))
  })
  // Enter adds a place and goes on nowhere; neither does it while somebody searches.
  page.addEventListener('keydown', (event) => {
    const field = event.target as HTMLInputElement
    // An Enter that merely ends the composing of a character, as in Japanese input, adds nothing.
    if (event.key !== 'Enter' || event.isComposing || !field.matches('[data-places][data-do], [type="search"]')) return
    event.preventDefault()
    // The same change event that a chosen suggestion sends, so both ways lead to add.
    if (field.type !== 'search') field.dispatchEvent(new Event('change', { bubbles: true }))
  })
}
