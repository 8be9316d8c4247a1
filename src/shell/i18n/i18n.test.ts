/*
 * Runs whole pages in a browser against one shared test backend, while route handlers in each test
 * play the translation service and, where needed, the phrase files. Most tests choose a language
 * in the picker or put it into localStorage before the page starts, then compare what is shown
 * with what was asked of the service. Two kinds of setup occur: pages of the application or
 * website, and a workbench with a few lines of markup into which single modules are loaded. What
 * is kept on the device matters throughout: the choice under `wrenfold_lang`, and finished
 * translations under `zb_tr_` and the language.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { expectAccessible } from '../../../tests/accessibility'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { type OpenOptions, openPage, PHONE } from '../../../tests/browser'
import { workbench } from '../../../tests/workbench'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend({ MM_URL: '/translation/get' })))
afterAll(() => backend.close())

/**
 * Goes to `route.fulfill` as it is: a bare status to play a failure, or a body to play an answer.
 */
type Answer = { status: number } | { json: unknown }
const said = (translatedText: string): Answer => ({ json: { responseStatus: 200, responseData: { translatedText } } })

/** As if we had translated nothing but the dictionary. */
const withoutPhrases = (page: Page) =>
  page.route('**/languages/*.js', (route) =>
    route.fulfill({ contentType: 'text/javascript', body: 'export const phrases = {}' }),
  )

/** The password page, nearly all of it without dictionary texts, with the translation service under the test's control. */
async function open(answer: (text: string, pair: string) => Answer | Promise<Answer>, options: OpenOptions = {}) {
  // The caller gets this same array, so it goes on filling after `open` has returned, and a test
  // may empty it by setting its length to 0.
  const asked: string[] = []
  const page = await openPage(backend, '/terms', options)
  // Both routes have to stand before the page under test is loaded below, since it fetches phrases
  // and may ask the service as soon as it starts.
  await withoutPhrases(page)
  await page.route('**/translation/get*', async (route) => {
    const query = new URL(route.request().url()).searchParams
    const text = query.get('q')!
    asked.push(text)
    // The answer is awaited, so a test can keep a request open for as long as it likes by
    // returning a promise.
    await route.fulfill(await answer(text, query.get('langpair')!))
  })
  await page.goto(`${backend.url}/app/reset.html`)
  // The picker is put in by the language module, so once it is there the module has started and a
  // choice will be heard.
  await page.locator('.wf-langsel').waitFor()
  return { page, asked }
}

const choose = (page: Page, language: string) => page.locator('.wf-langsel').selectOption(language)
const texts = (page: Page) => page.locator('.door').innerText()
/**
 * This also holds before any translating has begun. After a choice, wait first for a translated
 * text or for the mark itself, or it returns too early.
 */
const settled = (page: Page) => page.waitForFunction(() => !document.querySelector('.wf-translating'))

/**
 * Exactly the texts that the password page has to ask for. Two tests use the lengths of single
 * entries, so the order matters: `PAGE[4]` has 17 characters and is therefore shown as 译文17.
 */
const PAGE = [
  'Set a new password',
  'Choose a new password for your account.',
  'New password',
  'Update password',
  '← Back to sign in',
  'A new password can only be chosen from the link in your email. Go back to sign in and ask for a new one.',
]

test('the dictionary follows the choice, on this page and the next, and the device before there is one', async () => {
  // The service fails throughout, so each text expected here can only be our own. Nothing is
  // stored yet, and the device's es-MX has to lead to Spanish.
  const { page } = await open(() => ({ status: 500 }), { locale: 'es-MX', expectedErrors: /status of 500/ })
  const title = page.locator('#auth-title')
  await page.goto(`${backend.url}/app/worker-login.html`)
  await page.getByText('Acceso del personal').waitFor()
  // Spanish came from the device and is no choice, so it must not be stored as one.
  expect(await page.evaluate(() => localStorage.getItem('wrenfold_lang'))).toBeNull()
  for (const [language, text] of [
    ['fr', 'Connexion employé'],
    ['de', 'Anmeldung für Mitarbeitende'],
    ['hi', 'कर्मचारी साइन इन'],
    ['zh', '员工登录'],
    ['ru', 'Вход для работников'],
  ] as const) {
    await choose(page, language)
    // Read once, without polling: the title and `lang` must have changed by the time the selection
    // is done.
    expect([await title.textContent(), await page.locator('html').getAttribute('lang')]).toEqual([text, language])
  }
  await expectAccessible(page)
  // Another page without a new choice: Russian, the last of the loop, must come from what was
  // stored.
  await page.goto(`${backend.url}/app/`)
  await page.getByText('Вход для клиентов').waitFor()
  await choose(page, 'en')
  expect(await title.textContent()).toBe('Client login')
})

test('everything else is translated two texts at a time, rests, and comes back word for word', async () => {
  let together = 0
  let most = 0
  const { page, asked } = await open(async (text, pair) => {
    most = Math.max(most, ++together)
    // The pause makes requests overlap. If each were answered at once, `most` could stay at 1
    // whatever the limit is.
    await new Promise((done) => setTimeout(done, 20))
    together--
    // Only the pair `en|zh-CN` gets the Chinese form, so the waits below also prove that `zh` is
    // sent under that code.
    return said(pair === 'en|zh-CN' ? `译文${text.length}` : `<${text}>`)
  })
  const original = await texts(page)
  await choose(page, 'zh')
  await page.getByText(`译文${PAGE[4]!.length}`, { exact: true }).waitFor()
  await settled(page)
  // Sorted, because the order of asking is left open. Equal arrays also mean that no text was
  // asked for twice.
  expect(asked.sort()).toEqual([...PAGE].sort())
  expect(most).toBe(2)

  // At rest: what the module painted itself makes no further changes.
  const changes = await page.evaluate(async () => {
    // The first pause lets late work of the page run out, and only what changes during the second
    // one is counted.
    await new Promise((done) => setTimeout(done, 700))
    let count = 0
    new MutationObserver((records) => (count += records.length)).observe(document, {
      childList: true,
      characterData: true,
      subtree: true,
    })
    await new Promise((done) => setTimeout(done, 900))
    return count
  })
  expect(changes).toBe(0)

  // One sentence that somebody might write and one text of the application arrive after the page
  // has been translated. “Settings” is asked for without the spaces around it, hence 译文8.
  await page.evaluate(() =>
    document
      .querySelector('.fold')!
      .insertAdjacentHTML('beforeend', '<p>I cut my hand on the boiler</p><p id="late">  Settings </p>'),
  )
  await page.getByText('译文8', { exact: true }).waitFor()
  await settled(page)
  // What people write is never sent there.
  expect(asked.filter((text) => !PAGE.includes(text))).toEqual(['Settings'])
  await choose(page, 'en')
  // Compared by `textContent`, because `innerText` would drop the outer spaces that have to come
  // back, too.
  expect(await page.locator('#late').evaluate((element) => element.textContent)).toBe('  Settings ')
  // Both added paragraphs have to go, or the page could not equal the text taken before the first
  // choice.
  await page.evaluate(() => {
    document.getElementById('late')!.previousElementSibling!.remove()
    document.getElementById('late')!.remove()
  })
  expect(await texts(page)).toBe(original)

  // The device remembers: the next page asks for nothing.
  asked.length = 0
  await choose(page, 'zh')
  await page.reload()
  await page.getByText(`译文${PAGE[0]!.length}`, { exact: true }).waitFor()
  expect(asked).toEqual([])
})

test('what the frame copies from the menu follows the language, and a drawn text never flashes by in English', async () => {
  const asked: string[] = []
  const page = await openPage(backend, '/terms', { as: 'crew', ...PHONE })
  await withoutPhrases(page)
  await page.route('**/translation/get*', async (route) => {
    const text = new URL(route.request().url()).searchParams.get('q')!
    asked.push(text)
    await route.fulfill(await said(`<${text}>`))
  })
  // Stored below as German translations before the page starts, so these two can be shown without
  // asking. The phrase files are empty here, which leaves “Stechuhr” to the dictionary.
  const known = { 'My pay': '<My pay>', 'Jump to': '<Jump to>' }
  await page.evaluate((texts) => {
    localStorage.setItem('wrenfold_lang', 'de')
    localStorage.setItem('zb_tr_de', JSON.stringify(texts))
  }, known)
  await page.goto(`${backend.url}/app/worker.html`)
  const tabs = page.locator('.botnav [data-view]')
  const pay = tabs.filter({ hasText: 'My pay' })
  await tabs.filter({ hasText: 'Stechuhr' }).waitFor()
  await expect.poll(() => pay.innerText()).toBe('<My pay>')
  // A frame's callbacks run before it is painted. If the heading is translated by then, nobody has
  // seen it in English.
  const drawn = page.evaluate(async () => {
    const place = document.getElementById('view-today')!
    place.insertAdjacentHTML('beforeend', '<h2 id="again">Jump to</h2>')
    await new Promise(requestAnimationFrame)
    return document.getElementById('again')!.textContent
  })
  expect(await drawn).toBe('<Jump to>')
  await page.locator('.botnav').getByRole('button', { name: 'Menü' }).tap()
  await choose(page, 'en')
  await expect.poll(() => tabs.allInnerTexts()).toEqual(expect.arrayContaining(['Time clock', 'My pay']))
  // The tabs are copies of menu entries that may be in German already. Such a copy must not be
  // taken for English and sent off.
  expect(asked.filter((text) => /<|Stechuhr/.test(text))).toEqual([])
})

test('an option keeps the name that the page gives it, and follows its text', async () => {
  const page = await workbench(backend, { markup: '<select aria-label="Tax"><option>GST</option></select>' })
  const shown = await page.evaluate(async () => {
    const { relabel } = await load('/src/shell/i18n/labels.ts')
    const option = document.querySelector('option')!
    const seen = () => {
      // Twice, because the second pass meets its own result and has to leave it alone: otherwise
      // “GST” would become “<<GST>>”.
      for (let times = 0; times < 2; times++) relabel(document.body, (english: string) => `<${english}>`)
      return option.label
    }
    const first = seen()
    // “HST” differs from the label last set, so it counts as new English. Then the text becomes
    // “None” while the label is still “<HST>”: the remembered text “GST” no longer fits, and the
    // option's own text wins.
    option.label = 'HST'
    const named = seen()
    option.text = 'None'
    return [first, named, seen()]
  })
  expect(shown).toEqual(['<GST>', '<HST>', '<None>'])
})

test('without a translation service our own texts show, and the rest stays English', async () => {
  const page = await openPage(backend, '/terms', { as: 'crew', ...PHONE })
  // The page gets its real configuration with only the service's path cut out. The phrase files
  // stay in place here, unlike in the tests that use `withoutPhrases`.
  await page.route('**/config.js', async (route) => {
    const answer = await route.fetch()
    await route.fulfill({ response: answer, body: (await answer.text()).replace('/translation/get', '') })
  })
  await page.evaluate(() => localStorage.setItem('wrenfold_lang', 'fr'))
  await page.goto(`${backend.url}/app/worker.html`)
  const tabs = page.locator('.botnav [data-view]')
  await tabs.filter({ hasText: 'Pointeuse' }).waitFor()
  await page.evaluate(() =>
    document.body.insertAdjacentHTML(
      'beforeend',
      '<h2 id="others">Super-admins</h2><h2>My tasks</h2><p id="open"><b class="pill">Open</b> <a class="mini">Open</a></p>' +
        '<p id="written" data-no-tr>Deposit — 30% of estimate EST-7<br>Open the invoice</p>' +
        '<pre id="list">• Keep a fire extinguisher on site for all hot work.\n• Assess an alarm from outside, and never go in alone.</pre>',
    ),
  )
  await page.getByRole('heading', { name: 'Mes tâches' }).waitFor()
  // The same English word twice: the pill names a state, the link an action, and each needs its
  // own French.
  await expect.poll(() => page.locator('#open').innerText()).toBe('Ouvert Ouvrir')
  expect(await page.locator('#others').innerText()).toBe('Super-admins')
  // Among people's own words only what the application wrote there itself.
  expect(await page.locator('#written').innerText()).toBe('Acompte — 30% du devis EST-7\nOpen the invoice')
  expect(await page.locator('#list').innerText()).toBe(
    '• Gardez un extincteur sur place pour tout travail par point chaud.\n• Évaluez une alarme de l’extérieur, et n’entrez jamais seul.',
  )
})

test('who is called Bill, and a job “Complete kitchen”, keep their names in choices, on buttons and beside our own words', async () => {
  // It begins like a UUID, by which `relabel` tells a record's option from one of the application.
  // The option with an empty value is therefore translated as “Aujourd’hui”, while a worker called
  // Bill stays Bill.
  const id = '3f0c1d52-77aa-4d0e-9a51-0b1f5a6c2d10'
  const page = await workbench(backend, {
    markup: `<button class="btn">Bill</button><select id="who" aria-label="Worker"><option value="">Today</option>
      ${['Bill', 'Complete kitchen', 'Today (driver)', 'Bill · no login', 'Worker', 'The job it is on now'].map((name) => `<option value="${id}">${name}</option>`).join('')}</select>
      <button aria-label="Actions for Today">…</button><p data-no-tr>Bill</p><p data-no-tr>Unassigned</p><p>Completed by Today</p>`,
    expectedErrors: /translation/,
  })
  await page.evaluate(async () => {
    localStorage.setItem('wrenfold_lang', 'fr')
    await load('/src/shell/i18n/office.ts')
  })
  await page.getByText('Facturer').waitFor()
  await page.evaluate(() => load('/src/shell/i18n/answer-phrases.ts'))
  // “Today” is a name here and stays, although the first option shows that the word alone has a
  // translation.
  const button = page.getByRole('button', { name: 'Actions pour Today', exact: true })
  await button.waitFor()
  const labels = await page
    .locator('#who option')
    .evaluateAll((all) => all.map((option) => (option as HTMLOptionElement).label))
  // Under a record's id the name before “ · ” is looked up only among the phrases for records,
  // which know “Worker”, and what follows it among those of the page: “no login” becomes “sans
  // accès”.
  expect(labels).toEqual([
    'Aujourd’hui',
    'Bill',
    'Complete kitchen',
    'Today (chauffeur)',
    'Bill · sans accès',
    'Salarié',
    'Le chantier actuel',
  ])
  expect(await page.locator('p').allInnerTexts()).toEqual(['Bill', 'Non affecté', 'Faite par Today'])
})

test('phrases that a page learns of once it speaks already are said, too', async () => {
  const page = await workbench(backend, {
    markup: '<h1>My tasks</h1><h2>New purchase order</h2>',
    expectedErrors: /translation/,
  })
  await page.evaluate(async () => {
    localStorage.setItem('wrenfold_lang', 'fr')
    await load('/src/shell/i18n/index.ts')
  })
  // Wait for this before adding phrases: `addPhrases` announces them only if a language has been
  // loaded already, and that is the case under test.
  await page.getByText('Mes tâches').waitFor()
  await page.evaluate(() => load('/src/shell/i18n/office-phrases.ts'))
  await page.getByText('Nouveau bon de commande').waitFor()
})

test('a button that said what it was doing gets its own label back in every language', async () => {
  const page = await workbench(backend, { markup: '<button>Keep it</button>' })
  const said = await page.evaluate(async () => {
    localStorage.setItem('wrenfold_lang', 'fr')
    localStorage.setItem('zb_tr_fr', JSON.stringify({ 'Keep it': 'Garder' }))
    await load('/src/shell/i18n/index.ts')
    const { busy } = await load('/src/core/busy.ts')
    const button = document.querySelector('button')!
    const meanwhile = await busy(
      button,
      async () => {
        // The frame gives the page time to translate “Saving…” before the label is read.
        await new Promise(requestAnimationFrame)
        return button.textContent
      },
      'Saving…',
    )
    return [meanwhile, button.textContent]
  })
  expect(said).toEqual(['Enregistrement…', 'Garder'])
})

test('English chosen while answers are under way returns as soon as they are in', async () => {
  // The executor of a promise runs at once, so `release` is the real one before any request can
  // wait for it.
  let release = () => {}
  const held = new Promise<void>((done) => (release = done))
  const { page } = await open(async (text) => {
    await held
    return said(`<${text}>`)
  })
  const original = await texts(page)
  await choose(page, 'es')
  // Proves that requests are open when English is chosen. Their Spanish answers come in afterwards
  // and must not be painted.
  await page.locator('.wf-translating').waitFor()
  await choose(page, 'en')
  release()
  await settled(page)
  expect(await texts(page)).toBe(original)
})

test('the public website has the picker in its slots and leads on to pages written in the language', async () => {
  const page = await openPage(backend, '/terms')
  // Matches `/`, `/de` and `/fr` alone, so scripts and other files still come from the backend.
  const written = ({ pathname }: URL) => /^\/(de|fr)?$/.test(pathname)
  await page.route(written, (route) =>
    route.fulfill({
      contentType: 'text/html',
      body: `<!doctype html><html lang="${new URL(route.request().url()).pathname.slice(1) || 'en'}"><title>Wrenfold</title>
        <link rel="icon" href="data:,"><link rel="alternate" hreflang="en" href="/"><link rel="alternate" hreflang="de" href="/de">
        <a data-i18n="mk.nav_pricing">Pricing</a><footer class="sf-langslot"></footer><script type="module" src="/app/website.js"></script>`,
    }),
  )
  await page.goto(`${backend.url}/?ref=rhys7`)
  // No alternate link names Hindi, so the page stays where it is and is translated. German has
  // one, and choosing it leads to `/de`.
  await page.locator('footer .wf-langsel').selectOption('hi')
  await page.getByText('कीमतें').waitFor()
  await choose(page, 'de')
  await page.waitForURL('**/de')
  await page.getByText('Preise').waitFor()
  // The code from the first address is kept in capitals across the change of page. The picker is
  // placed twice during the start and must still be there only once.
  expect(
    await page.evaluate(() => [localStorage.getItem('zb_ref'), document.querySelectorAll('.wf-langsel').length]),
  ).toEqual(['RHYS7', 1])
  // A French page has no German twin of its own: German is translated from the English one.
  await page.goto(`${backend.url}/fr`)
  // Spanish has no page either, so the choice leads from the French page back to the English one.
  await choose(page, 'es')
  await page.waitForURL(`${backend.url}/`)
})

test('a refusal ends the asking until another language is chosen', async () => {
  const { page, asked } = await open(() => ({ status: 429 }), { expectedErrors: /status of 429/ })
  await choose(page, 'es')
  await page.waitForTimeout(1500)
  // Two requests were under way when the refusal came, and the page's other four texts are never
  // asked for. French then brings two more, which makes four.
  expect(asked).toHaveLength(2)
  await choose(page, 'fr')
  await page.waitForTimeout(700)
  expect(asked).toHaveLength(4)
  expect(await page.locator('.wf-translating').count()).toBe(0)
})
