import { supa } from '../../core/client'
import { isConnectionLost } from '../../core/failure'
import { draw, html, type Markup } from '../../core/html'
import { showModal } from '../../core/modal'
import { $, say } from '../../core/page'
import { asJpeg } from '../../core/picture'
import { view } from '../../core/view'
import { areas, more, otherTrades, tickedTrades, where, who } from './about-business'
import { addPlace, type Credential, firstAnswers, type Known, proposeCities } from './answers'
import type { Words } from './english'
import { cities, furtherTrades, offer, terms, work } from './homeowner-jobs'
import { type PlaceList, placeTags } from './places'
import { goOnWithout, save } from './save'
import { type Setup, wordsOf } from './setup'

declare global {
  interface Window {
    /** Whether the owner is setting up their business. */
    __bizSetup?: boolean
  }
}

const STEPS: ((setup: Setup) => Markup)[] = [who, where, more, offer, work, cities, terms]
const ALL = STEPS.length
const WITHOUT_JOBS = 4
/** As many characters as the backend takes of a photo. */
const LARGEST_PHOTO = 2_900_000

const wizard = view<Setup>({
  id: 'biz-setup',
  ofRecord: true,
  read: begin,
  draw: (setup, page) => draw(page, frame(setup)),
  wire,
  respond: {
    back: (_id, setup) => goTo(setup, setup.step - 1),
    next: (_id, setup) => next(setup),
    // What was typed here is not meant.
    skip: (_id, setup) => showStep(setup, setup.step + 1),
    language: (_id, setup) => speakOther(setup),
    again: (_id, setup) => drawAgain(setup),

    addArea: (_id, setup, field) => add(setup, 'service_areas', field as HTMLInputElement),
    dropArea: (_id, setup, { dataset }) => drop(setup, 'service_areas', dataset.value!),
    tickTrade(_id, setup, box) {
      toggle(setup.answers.otherTrades, box as HTMLInputElement)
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

    no(_id, setup) {
      setup.answers.wantsJobs = false
      return finish(setup)
    },
    yes: (_id, setup) => wantJobs(setup),
    allServices(_id, setup, { dataset }) {
      for (const { id } of setup.services.get(dataset.value!) ?? []) setup.answers.jobServices.add(id)
      drawAgain(setup)
    },
    async readAgain(_id, setup, { dataset }) {
      await readServices(setup, dataset.value!)
      drawAgain(setup)
    },
    tickService: (_id, setup, box) => toggle(setup.answers.jobServices, box as HTMLInputElement),
    dropJobTrade: (_id, setup, { dataset }) => dropJobTrade(setup, dataset.value!),
    moreTrades(_id, setup) {
      setup.addsTrade = true
      drawAgain(setup)
      $('bs-search')!.focus()
    },
    async addJobTrade(_id, setup, { dataset }) {
      setup.answers.jobTrades.add(dataset.value!)
      await readServices(setup, dataset.value!)
      closeSearch(setup)
      drawAgain(setup)
    },
    addCity: (_id, setup, field) => add(setup, 'jobCities', field as HTMLInputElement),
    dropCity: (_id, setup, { dataset }) => drop(setup, 'jobCities', dataset.value!),
    readTerms: (_id, setup) => readTerms(setup),
    acceptTerms(_id, { answers }, box) {
      answers.acceptsTerms = (box as HTMLInputElement).checked
    },
    leave: (_id, setup) => leave(setup),
  },
})

export interface State {
  eligible: boolean
  needs_setup: boolean
  lang?: string | null
  business?: Known
}
let state: State

/** Asks the owner about their business, over the whole page. Without the trades to choose from it waits for another day. */
export async function setUpBusiness(known: State, owner: string): Promise<void> {
  state = known
  const page = document.createElement('dialog')
  page.id = 'biz-setup'
  // It speaks its own languages.
  page.dataset.noTr = ''
  document.body.append(page)
  await wizard.open(owner)
  if (!wizard.data) return page.remove()
  window.__bizSetup = true
  tellLanguage(wizard.data)
  showModal(page)
}

async function begin(): Promise<Setup> {
  const { data: trades } = await supa
    .from('marketplace_trades')
    .select('key, label_en, label_fr')
    .eq('active', true)
    .order('sort')
    .throwOnError()
  const speaksFrench = state.lang === 'fr' || (!state.lang && /^fr/i.test(navigator.language))
  return {
    lang: speaksFrench ? 'fr' : 'en',
    country: state.business?.country,
    answers: firstAnswers(state.business),
    trades,
    services: new Map(),
    step: 1,
    failures: [],
    search: '',
    addsTrade: false,
  }
}

const lastStep = ({ answers }: Setup) => (answers.wantsJobs ? ALL : WITHOUT_JOBS)

function frame(setup: Setup): Markup {
  const { step, lang } = setup
  const words = wordsOf(setup)
  const last = lastStep(setup)
  const main = step === ALL ? words.finish : step !== WITHOUT_JOBS && words.next
  return html`<form class="setup" lang="${lang}" novalidate>
    <header><h1>${words.title}</h1><button type="button" class="btn bare" id="bs-lang" data-do="language">${words.lang}</button>
      <p>${words.step(step, last)}</p><div class="meter" aria-hidden="true"><i style="--v:${(step / last) * 100}%"></i></div></header>
    <section>${STEPS[step - 1]!(setup)}</section>
    <footer><p class="msg" id="bs-msg" role="alert"></p>
      ${step > 1 && html`<button type="button" class="btn quiet" id="bs-back" data-do="back">${words.back}</button>`}
      ${step === 3 && html`<button type="button" class="btn bare" id="bs-skip" data-do="skip">${words.skip}</button>`}
      ${main && html`<button class="btn" id="bs-next" data-do="next">${main}</button>`}</footer>
    <div id="bs-way-out"></div>
  </form>`
}

/** Copies the fields of the step into the answers, before it is drawn again. */
function takeEntered({ answers }: Setup): void {
  Object.assign(answers, Object.fromEntries(new FormData(form())))
}

const form = () => document.querySelector<HTMLFormElement>('#biz-setup > form')!

/** Shows what has changed about the step. What was typed stays, and so does the focus. */
function drawAgain(setup: Setup): void {
  takeEntered(setup)
  const held = document.activeElement?.id
  wizard.redraw()
  if (held) $(held)?.focus({ preventScroll: true })
}

function goTo(setup: Setup, step: number): void {
  takeEntered(setup)
  showStep(setup, step)
}

function showStep(setup: Setup, step: number): void {
  setup.step = step
  closeSearch(setup)
  wizard.redraw()
  $('biz-setup')!.scrollTop = 0
  // Whoever hears the page is told where they are; a phone's keyboard would cover what is to be read first.
  const heading = form().querySelector('h2')!
  heading.tabIndex = -1
  heading.focus({ preventScroll: true })
}

async function next(setup: Setup): Promise<void> {
  takeEntered(setup)
  const { step, answers } = setup
  const empty = [...form().querySelectorAll<HTMLInputElement>('[required]')].find(({ value }) => !value.trim())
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
  } else if (step === ALL) await finish(setup)
  else showStep(setup, step + 1)
}

async function finish(setup: Setup): Promise<void> {
  const words = wordsOf(setup)
  say('bs-msg', words.saving)
  const failure = await save(setup)
  if (failure === undefined) return
  setup.failures.push(failure)
  say('bs-msg', `${words.failed} ${isConnectionLost(failure) ? words.dropped : failure}`, 'err')
  const main = $('bs-next')
  if (main) main.textContent = words.retry
  if (setup.failures.length < 2) return
  draw(
    $('bs-way-out'),
    html`<button type="button" class="btn quiet" id="bs-out" data-do="leave">${words.escape}</button><p class="note">${words.escapeNote}</p>`,
  )
}

async function leave({ failures }: Setup): Promise<void> {
  await goOnWithout(failures.at(-1))
  $<HTMLDialogElement>('biz-setup')!.close()
  $('biz-setup')!.remove()
  window.__bizSetup = false
}

function speakOther(setup: Setup): void {
  setup.lang = setup.lang === 'fr' ? 'en' : 'fr'
  tellLanguage(setup)
  drawAgain(setup)
}

/** Nobody waits for it. */
function tellLanguage({ lang }: Setup): void {
  supa.rpc('business_setup_start', { p_lang: lang }).then()
}

function add(setup: Setup, list: PlaceList, field: HTMLInputElement): void {
  addPlace(setup.answers[list], field.value)
  field.value = ''
  drawPlaces(setup, list)
}

function drop(setup: Setup, list: PlaceList, place: string): void {
  const { answers } = setup
  answers[list] = answers[list].filter((other) => other !== place)
  drawPlaces(setup, list)
  $(list === 'jobCities' ? 'bs-city-add' : 'bs-area-add')!.focus()
}

/** Nothing else, so that the field keeps the phone's keyboard. */
function drawPlaces(setup: Setup, list: PlaceList): void {
  if (list === 'jobCities') draw($('bs-chips'), placeTags(setup, list))
  else draw($('bs-areas'), areas(setup))
}

function toggle(chosen: Set<string>, { value, checked }: HTMLInputElement): void {
  if (checked) chosen.add(value)
  else chosen.delete(value)
}

async function attach(setup: Setup, field: HTMLInputElement): Promise<void> {
  const file = field.files?.[0]
  const photo = file && (await asJpeg(file, 1400, 0.75).catch(() => undefined))
  if (!photo) return
  if (photo.length > LARGEST_PHOTO) return say('bs-msg', wordsOf(setup).photoBig, 'err')
  setup.answers.photos[field.dataset.value as Credential] = photo
  drawAgain(setup)
}

async function wantJobs(setup: Setup): Promise<void> {
  const { answers } = setup
  answers.wantsJobs = true
  answers.jobCities = proposeCities(answers)
  const { primary_trade, otherTrades } = answers
  const trades = [primary_trade, ...otherTrades].filter(Boolean)
  for (const trade of trades) answers.jobTrades.add(trade)
  await Promise.all(trades.map((trade) => readServices(setup, trade)))
  showStep(setup, 5)
}

/** The platform's own kinds of work; those that other businesses added for themselves are nobody else's. */
async function readServices({ services }: Setup, trade: string): Promise<void> {
  if (services.has(trade)) return
  const { data } = await supa
    .from('trade_services')
    .select('id, label_en, label_fr')
    .eq('trade_key', trade)
    .eq('active', true)
    .is('client_id', null)
    .order('sort')
  if (data) services.set(trade, data)
}

function dropJobTrade(setup: Setup, trade: string): void {
  const { jobTrades, jobServices } = setup.answers
  jobTrades.delete(trade)
  for (const { id } of setup.services.get(trade) ?? []) jobServices.delete(id)
  drawAgain(setup)
}

function closeSearch(setup: Setup): void {
  setup.addsTrade = false
  setup.search = ''
}

function readTerms(setup: Setup): void {
  const body = $('bs-terms-body')!
  if (setup.answers.hasReadTerms) return void (body.hidden = !body.hidden)
  setup.answers.hasReadTerms = true
  drawAgain(setup)
}

function wire(page: HTMLElement): void {
  page.addEventListener('submit', (event) => event.preventDefault())
  page.addEventListener('input', ({ target }) => {
    const setup = wizard.data
    if (!setup || !(target instanceof HTMLInputElement) || target.type !== 'search') return
    setup.search = target.value
    draw($('bs-found'), setup.step === 2 ? otherTrades(setup) : furtherTrades(setup))
  })
  // Enter adds a place and goes on nowhere; neither does it while somebody searches.
  page.addEventListener('keydown', (event) => {
    const field = event.target as HTMLInputElement
    if (event.key !== 'Enter' || event.isComposing || !field.matches('[data-places][data-do], [type="search"]')) return
    event.preventDefault()
    if (field.type !== 'search') field.dispatchEvent(new Event('change', { bubbles: true }))
  })
}
