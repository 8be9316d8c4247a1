import { readFile } from 'node:fs/promises'
import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { tokenOf as linkTo } from '../../../backend/seed/settings'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { type OpenOptions, openPage, PHONE } from '../../../tests/browser'
import { LABELS } from './labels'
import { keysOf } from './own-text'
import { phrasebook } from './phrasebook'
import { phrases } from './phrases/de'
import { de } from './texts/de'
import { en } from './texts/en'

const GERMAN = { locale: 'de-DE', ...PHONE }

const PAGES: [path: string, options?: OpenOptions][] = [
  ['index.html'],
  ['worker-login.html'],
  ['reset.html'],
  ['deliveries-app.html'],
  ['worker.html', { as: 'crew' }],
  ['worker.html', { as: 'lead' }],
  [`share.html?t=${linkTo('invoice 467')}`],
  [`estimate.html?t=${linkTo('estimate 201')}`],
  [`quote.html?t=${linkTo('intake')}`],
  [`request.html?t=${linkTo('intake')}`],
  [`account.html?t=${linkTo("account Riverbend Seniors' Lodge")}`],
  [`account.html?t=${linkTo('account Stonegate Custom Homes')}`],
]

let backend: TestBackend
let own: Set<number>
afterAll(() => backend?.close())

const keyed = Object.entries(en).map(([key, text]) => [text, de[key as keyof typeof en]] as const)
const look = phrasebook([...keyed, ...Object.entries(phrases)])
const german = new Set([...Object.values(de), ...Object.values(phrases)])

test.each(PAGES)('%s speaks German whole without a translation service', async (path, options) => {
  backend ??= await startBackend()
  own ??= new Set(JSON.parse(await readFile('dist/app/own-texts.json', 'utf8')))
  const page = await openPage(backend, path, { ...GERMAN, ...options })
  await page.waitForLoadState('networkidle')
  const views = page.locator('.side-menu a[data-view]')
  for (const view of await views.evaluateAll((links) => links.map((link) => link.dataset.view!))) {
    await page.evaluate((id) => window.__showView?.(id), view)
    await page.waitForLoadState('networkidle')
  }
  const missing = async () => [...new Set((await textsOf(page)).filter(isMissing).map(({ text }) => text))]
  await expect.poll(missing, { timeout: 15_000 }).toEqual([])
})

/** What people wrote is none of the application's texts. */
function isMissing({ text, isLabel }: Shown): boolean {
  return keysOf(text).every((key) => own.has(key)) && !german.has(text) && look(text, isLabel) !== text
}

interface Shown {
  text: string
  isLabel: boolean
}

function textsOf(page: Page): Promise<Shown[]> {
  return page.evaluate((labels) => {
    const shown: Shown[] = []
    const add = (text: string | null | undefined, isLabel: boolean) => {
      if (text && /[a-z]{2}/i.test(text)) shown.push({ text: text.replace(/\s+/g, ' ').trim(), isLabel })
    }
    for (const element of document.body.querySelectorAll('*')) {
      if (element.closest('script, style, [data-no-tr]')) continue
      for (const label of labels) add(element.getAttribute(label), true)
      if (element instanceof HTMLOptionElement) add(element.label, true)
      if (element.matches('option, textarea')) continue
      for (const node of element.childNodes) if (node instanceof Text) add(node.data, false)
    }
    return shown
  }, LABELS)
}
