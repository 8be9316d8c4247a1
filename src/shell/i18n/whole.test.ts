/*
 * Opens the listed pages in a German phone browser against a test backend and fails when a text of
 * the application still stands there in English. Each test walks through the menu views, presses
 * buttons to open dialogs, and then reads the whole page. Texts are collected inside the browser
 * and judged here against the German tables. The backend and the set of own texts are made by the
 * first test and shared by the later ones.
 */
import { readFile } from 'node:fs/promises'
import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { tokenOf as linkTo } from '../../../backend/seed/settings'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { type OpenOptions, openPage, PHONE } from '../../../tests/browser'
import { LABELS } from './labels'
import { keysOf } from './own-text'
import { type Phrases, phrasebook } from './phrasebook'
import * as answers from './phrases/answers/de'
import { phrases } from './phrases/de'
import * as ofFirms from './phrases/firm/de'
import * as ofOffice from './phrases/office/de'
import { de } from './texts/de'
import { en } from './texts/en'

const GERMAN = { locale: 'de-DE', ...PHONE }

/**
 * The role matters twice: it decides who is signed in, and "agent" also selects the larger phrase
 * book below.
 */
const PAGES: [path: string, options?: OpenOptions][] = [
  ['index.html'],
  ['worker-login.html'],
  ['reset.html'],
  ['deliveries-app.html'],
  ['deliveries-app.html', { as: 'crew' }],
  ['worker.html', { as: 'crew' }],
  ['worker.html', { as: 'lead' }],
  [`share.html?t=${linkTo('invoice 467')}`],
  [`estimate.html?t=${linkTo('estimate 201')}`],
  [`quote.html?t=${linkTo('intake')}`],
  [`request.html?t=${linkTo('intake')}`],
  [`account.html?t=${linkTo("account Riverbend Seniors' Lodge")}`],
  [`account.html?t=${linkTo('account Stonegate Custom Homes')}`],
  ['agency.html', { as: 'agent' }],
  ['affiliateagent.html', { as: 'agent' }],
]

let backend: TestBackend
let own: Set<number>
afterAll(() => backend?.close())

const keyed = Object.entries(en).map(([key, text]) => [text, de[key as keyof typeof en]] as const)

/**
 * The German wordings are kept as a set too, so that a text already translated on the page is
 * recognized without a lookup.
 */
function speaking(phrases: Phrases) {
  const known = [...keyed, ...Object.entries(phrases)]
  return { look: phrasebook(known, 'de'), german: new Set(known.map(([, text]) => text)) }
}

const everybody = speaking(phrases)
const firm = speaking({ ...phrases, ...ofOffice.phrases, ...ofFirms.phrases, ...answers.phrases })

test.each(PAGES)('%s speaks German whole without a translation service', async (path, options) => {
  backend ??= await startBackend()
  // Needs a built application, since this list comes from the dist folder.
  own ??= new Set(JSON.parse(await readFile('dist/app/own-texts.json', 'utf8')))
  // Forms are sent as they are.
  const page = await openPage(backend, path, { ...GERMAN, ...options, expectedErrors: /status of|ERR_/ })
  await page.waitForLoadState('networkidle')
  // Registered after the page has opened, so that first load passes. Later navigations are
  // aborted, because leaving the page would lose the marks of pressed buttons.
  await page.route('**/*', (route) =>
    route.request().isNavigationRequest() ? route.abort('aborted') : route.fallback(),
  )
  const views = page.locator('.side-menu a[data-view]')
  const opened: Shown[] = []
  for (const view of await views.evaluateAll((links) => links.map((link) => link.dataset.view!))) {
    await page.evaluate((id) => window.__showView?.(id), view)
    await page.waitForLoadState('networkidle')
    opened.push(...(await openedBy(page)))
  }
  // Covers pages without a menu, where the loop above does nothing.
  opened.push(...(await openedBy(page)))
  const book = options?.as === 'agent' ? firm : everybody
  const missing = (texts: Shown[]) => [
    ...new Set(texts.filter((shown) => isMissing(shown, book)).map(({ text }) => text)),
  ]
  expect(missing(opened)).toEqual([])
  // Polled, because texts may be drawn or translated late; the dialogs' texts were judged as they
  // stood when read.
  await expect.poll(async () => missing(await textsOf(page)), { timeout: 15_000 }).toEqual([])
})

const DIALOG = 'dialog[open], .sheet'

/** What stands in the dialogs that the page's buttons open. */
async function openedBy(page: Page): Promise<Shown[]> {
  const opened: Shown[] = []
  // Ends because every press leaves a mark and marked kinds are skipped.
  while (await page.evaluate(openNext, DIALOG)) opened.push(...(await textsOf(page, DIALOG)))
  return opened
}

/** Presses each kind of button once, until a dialog shows. */
async function openNext(dialogs: string): Promise<boolean> {
  // The prefix matters: a browser exposes elements by their id on window, so a bare id would look
  // pressed already.
  const kind = ({ dataset, id }: HTMLElement) => `pressed-${dataset.do || id}`
  // A hidden button stays unmarked and can still be pressed once another view shows it.
  const isNew = (button: HTMLElement) => !(kind(button) in window) && button.checkVisibility()
  for (const dialog of document.querySelectorAll<HTMLDialogElement>(dialogs)) dialog.close?.()
  for (const button of document.querySelectorAll<HTMLElement>(':is(button, a[href="#"]):is([data-do], [id])')) {
    if (!isNew(button) || /google|log-?out|sign-?out/i.test(kind(button))) continue
    // Marked before the click, so a button that opens nothing isn't tried again.
    Object.assign(window, { [kind(button)]: true })
    button.click()
    for (let frame = 0; frame < 3 && !document.querySelector(dialogs); frame++) await new Promise(requestAnimationFrame)
    if (document.querySelector(dialogs)) return true
  }
  return false
}

/** What people wrote is none of the application's texts, and an address is the same everywhere. */
function isMissing({ text, isLabel }: Shown, { look, german }: typeof firm): boolean {
  // A text that the phrase book leaves unchanged passes, as it reads the same in both languages.
  return (
    !text.includes('@') &&
    keysOf(text).every((key) => own.has(key)) &&
    !german.has(text) &&
    look(text, isLabel) !== text
  )
}

interface Shown {
  text: string
  isLabel: boolean
}

function textsOf(page: Page, within = 'body'): Promise<Shown[]> {
  // This function runs in the browser and can't see the module's constants, so they are handed
  // over as arguments.
  return page.evaluate(
    ([labels, places]) => {
      const shown: Shown[] = []
      const add = (text: string | null | undefined, isLabel: boolean) => {
        if (text && /[a-z]{2}/i.test(text)) shown.push({ text: text.replace(/\s+/g, ' ').trim(), isLabel })
      }
      for (const element of document.querySelectorAll(`:is(${places}) *`)) {
        if (element.closest('script, style, [data-no-tr]')) continue
        for (const label of labels) add(element.getAttribute(label), true)
        if (element instanceof HTMLOptionElement) add(element.label, true)
        // An option was counted by its label above, and a textarea holds what somebody typed.
        if (element.matches('option, textarea')) continue
        // Takes direct text nodes alone, so a parent doesn't repeat its children's text.
        for (const node of element.childNodes) if (node instanceof Text) add(node.data, false)
      }
      return shown
    },
    [LABELS, within] as const,
  )
}
