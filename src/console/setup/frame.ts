import { draw, html, type Markup } from '../../core/html'
import { $ } from '../../core/page'
import { more, where, who } from './about-business'
import { cities, offer, terms, work } from './homeowner-jobs'
import { type Setup, wordsOf } from './setup'

const STEPS: ((setup: Setup) => Markup)[] = [who, where, more, offer, work, cities, terms]
export const ALL_STEPS = STEPS.length
/** The last step for whoever wants no jobs from homeowners. */
const OFFER = 4

export function drawSetup(setup: Setup): void {
  const { step, lang } = setup
  const words = wordsOf(setup)
  const last = setup.answers.wantsJobs ? ALL_STEPS : OFFER
  const main = step === ALL_STEPS ? words.finish : step !== OFFER && words.next
  draw(
    $('biz-setup'),
    html`<form class="setup" lang="${lang}" novalidate>
      <header><h1 id="bs-title">${words.title}</h1><button type="button" class="btn bare" id="bs-lang" data-do="language">${words.lang}</button>
        <p>${words.step(step, last)}</p><button type="button" class="btn bare" id="bs-later" data-do="later">${words.later}</button><div class="meter" aria-hidden="true"><i style="--v:${(step / last) * 100}%"></i></div></header>
      <section>${STEPS[step - 1]!(setup)}</section>
      <footer><p class="msg" id="bs-msg" role="alert"></p>
        ${step > 1 && html`<button type="button" class="btn quiet" id="bs-back" data-do="back">${words.back}</button>`}
        ${step === 3 && html`<button type="button" class="btn bare" id="bs-skip" data-do="skip">${words.skip}</button>`}
        ${main && html`<button class="btn" id="bs-next" data-do="next">${main}</button>`}</footer>
      <div id="bs-way-out"></div>
    </form>`,
  )
}

export const form = () => document.querySelector<HTMLFormElement>('#biz-setup > form')!

/** Copies the fields of the step into the answers: whatever draws the step anew would lose them. */
export function takeEntered({ answers }: Setup): void {
  Object.assign(answers, Object.fromEntries(new FormData(form())))
}

/** Shows what has changed about the step. What was typed stays, and so do the focus and the caret. */
export function drawAgain(setup: Setup): void {
  takeEntered(setup)
  const { id = '', selectionStart = null, selectionEnd = null } = (document.activeElement ?? {}) as HTMLInputElement
  drawSetup(setup)
  const field = id ? $<HTMLInputElement>(id) : null
  field?.focus({ preventScroll: true })
  // Only fields of text have a caret.
  if (selectionStart !== null) field?.setSelectionRange(selectionStart, selectionEnd)
}

export function showStep(setup: Setup, step: number): void {
  Object.assign(setup, { step, search: '', addsTrade: false })
  drawSetup(setup)
  $('biz-setup')!.scrollTop = 0
  // Whoever hears the page is told where they are; a phone's keyboard would cover what is to be read first.
  const heading = form().querySelector('h2')!
  heading.tabIndex = -1
  heading.focus({ preventScroll: true })
}
