/*
 * Runs the industry packs in a browser against one backend that the tests share. Most tests open
 * the office console, switch the industry through the namespace as the settings would, and read
 * menu, dialogs or summaries; the crew's test sets it in the database instead, and the last one
 * loads the module into a bare page with its own markup. Switching back and forth matters as much
 * as switching: words, options and placeholders must return to what the page first said.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { firm } from '../../../backend/seed/world'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { openPage, PHONE } from '../../../tests/browser'
import { workbench } from '../../../tests/workbench'
import type {} from './index'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend({ MM_URL: '/translation/get' })))
afterAll(() => backend.close())

async function openConsole(path = 'dashboard.html'): Promise<Page> {
  const page = await openPage(backend, path, { as: 'other' })
  await page.locator('#content:not([hidden])').waitFor()
  return page
}

const entry = (page: Page, view: string) => page.locator(`.side-menu a[data-view="${view}"]`).first()

/** As the settings do it after the owner chose another industry. */
const change = (page: Page, code: string) =>
  page.evaluate((pack) => {
    // The type-only import of ./index gives WF these members for the compiler and loads nothing.
    // The pack is set first, since the calls after it ask for the active one.
    const { WF } = window
    WF._setPack!(pack)
    // The base list and the pack's own go in together, so a view that only the former pack hid
    // isn't on the list any more.
    WF.applyHiddenModules([...window.__hideBase!, ...WF._packHide!()])
    WF._applyTerminology!()
    WF._applyPackPresets!()
  }, code)

test('the menu speaks the words of the trade, in whatever order industry and language change', async () => {
  const page = await openConsole()
  // Whatever is asked of the translation service comes back as 'another language', so 'Kunden'
  // can't stem from it.
  await page.route('**/translation/get*', (route) =>
    route.fulfill({ json: { responseStatus: 200, responseData: { translatedText: 'another language' } } }),
  )
  const safety = entry(page, 'view-team-safety')
  const customers = entry(page, 'view-customers')
  const hidesCompliance = () =>
    entry(page, 'view-compliance').evaluate((link) => link.closest('li')!.style.display === 'none')
  expect(await safety.textContent()).toBe('Safety & hazard checks')
  expect(await hidesCompliance()).toBe(true)

  const language = page.locator('.wf-langsel').first()
  await language.selectOption('de')
  await expect.poll(() => customers.textContent()).toBe('Kunden')
  await change(page, 'gc')
  // The new pack must not write its English word over the German one. 'Clients' shows only once
  // the language is English again.
  expect(await customers.textContent()).toBe('Kunden')
  expect(await hidesCompliance()).toBe(false)
  await language.selectOption('en')
  await expect.poll(() => customers.textContent()).toBe('Clients')
  expect(await safety.textContent()).toBe('Safety & FLHA')
  // The trade has no terms of its own, so 'Customers' is the page's first wording, restored and
  // not translated back from 'Clients'.
  await change(page, 'trade')
  expect(await customers.textContent()).toBe('Customers')

  // A page that opened in another language knows the first words, too.
  await language.selectOption('de')
  await page.reload()
  await page.locator('#content:not([hidden])').waitFor()
  await expect.poll(() => customers.textContent()).toBe('Kunden')
  await change(page, 'gc')
  await language.selectOption('en')
  await expect.poll(() => customers.textContent()).toBe('Clients')
})

test('the crew’s menu keeps the words of the trade when the rest of the page joins it', async () => {
  await backend.sql(`update client_settings set industry_pack = 'cleaning' where client_id = $1`, [firm])
  const phone = await openPage(backend, 'worker.html', { as: 'crew', ...PHONE })
  // The script element leaving #view-safety is taken as the sign that the rest of the page has
  // joined.
  const isWhole = () => phone.locator('#view-safety > script').waitFor({ state: 'detached' })
  await isWhole()
  // The phone knows the trade from before.
  await phone.reload()
  await isWhole()
  // The menu is read only after the translations are there, as they could still change its words.
  await phone.waitForFunction(() => window.WrenfoldI18n)
  await expect.poll(() => entry(phone, 'view-safety').textContent()).toContain('Safety briefings')
})

test('dialogs and empty lists speak the words of the trade, too', async () => {
  const page = await openConsole('dashboard.html#view-schedule')
  await change(page, 'cleaning')
  await page.getByRole('button', { name: 'New visit' }).click()
  await page.getByRole('dialog', { name: 'New visit' }).getByLabel('Assign to team').waitFor()
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click()
  await page.evaluate(() => void (window.location.hash = '#view-warranty'))
  // Attached is enough: the text has to be in the page, not in sight.
  await page.getByText('assign a team, and mark whether').waitFor({ state: 'attached' })
})

test('what choosing an industry would change is told before', async () => {
  const page = await openConsole()
  // The function is passed to map bare, so it must work without its object as this.
  const summaries = await page.evaluate(() => ['gc', 'cleaning', 'nothing'].map(window.WF.packSummary!))
  // toMatchObject passes over fields that aren't named but compares lists whole. An unknown code
  // yields empty lists and a count of 0, not an error.
  expect(summaries).toMatchObject([
    {
      relabels: ['Job → Project', 'Job site → Site', 'Jobsite → Site', 'Estimate → Bid', 'Customer → Client'],
      hides: [],
      cats: 14,
    },
    { hides: ['Warehouse', 'Deliveries', 'Work orders', 'work order', 'Compliance', 'my callbacks'] },
    { relabels: [], hides: [], roles: [], cats: 0 },
  ])
  expect(summaries[1]!.relabels).toHaveLength(15)
})

test('the package of a link stays for the tab and limits what can be chosen, not what runs', async () => {
  const page = await openConsole('dashboard.html?package=services')
  const offered = () => page.evaluate(() => window.WF.offeredPacks!())
  expect(await offered()).toEqual(['cleaning', 'landscaping', 'homecare', 'security'])
  // 'nonsense' is no package, so packageFor goes on to the one kept from the first address: four
  // industries again, not the six of 'trade'.
  await page.goto(`${backend.url}/app/dashboard.html?package=nonsense`)
  await page.locator('#content:not([hidden])').waitFor()
  expect(await offered()).toHaveLength(4)
  const chosen = await page.evaluate(() =>
    ['gc', '', 'toString'].map((code) => {
      window.WF._setPack!(code)
      return window.WF.activePack!()
    }),
  )
  // 'gc' is taken although this package doesn't offer it. The empty code and 'toString' name no
  // pack, so both end at the package's default, 'cleaning'.
  expect(chosen).toEqual(['gc', 'cleaning', 'cleaning'])
})

test('forms offer what the industry needs, and get their own back', async () => {
  const page = await workbench(backend, {
    markup: `
      <select id="worker-trade"><option>Plumber</option><option>Nurse</option></select>
      <input id="svc-title" placeholder="What is done"><input id="inc-cat" placeholder="Burn">
      <select id="si-kind"><option value="talk">Toolbox talk</option></select>
      <div data-term-scope>Workers <input value="Workers"><b>Job site</b></div><p>Workers</p>`,
  })
  // The calls build on each other in one page: the pack before has already changed the fields, and
  // only what was remembered at the first change can bring their own texts back.
  const under = (code: string) =>
    page.evaluate(async (pack) => {
      await load('/src/console/packs/index.ts')
      const { WF } = window
      WF._setPack!(pack)
      WF._applyTerminology!()
      WF._applyPackPresets!()
      const field = (id: string) => document.getElementById(id) as HTMLInputElement & HTMLSelectElement
      return {
        roles: [...field('worker-trade').options].map(({ text }) => text),
        role: field('worker-trade').value,
        service: [field('svc-title').placeholder, field('svc-title').list?.options.length],
        incident: field('inc-cat').placeholder,
        talk: [field('si-kind').value, field('si-kind').selectedOptions[0]!.text],
        texts: [...document.querySelectorAll('[data-term-scope], p')].map(({ textContent }) => textContent),
        checklist: WF._packChecklist!(' Deep clean ')?.[0] ?? null,
        heights: WF._hazardLabels!().heights,
        alone: WF._hazardLabels!().working_alone,
      }
    }, code)

  // Chosen beforehand, because offerRoles keeps a choice that the new list also has.
  await page.selectOption('#worker-trade', 'Nurse')
  // The paragraph outside data-term-scope keeps 'Workers'. The service title is trimmed before the
  // lookup, and one without a list of its own gets the pack's _default.
  expect(await under('homecare')).toMatchObject({
    roles: ['Caregiver', 'Personal support worker', 'Nurse', 'Care coordinator', 'Office'],
    role: 'Nurse',
    service: ['e.g. Personal care', 6],
    incident: 'Lifting strain, client aggression, exposure, slip/fall, vehicle…',
    talk: ['talk', 'Care team briefing'],
    texts: ['Caregivers Client home', 'Workers'],
    checklist: 'Client greeted & wellbeing checked',
  })
  // 'Toolbox talk' is back because the term is looked up for the remembered text, not for 'Care
  // team briefing'. Among the hazard labels those of the active pack are assigned last and win.
  expect(await under('landscaping')).toMatchObject({
    service: ['e.g. Lawn mowing', 6],
    talk: ['talk', 'Toolbox talk'],
    heights: 'Ladders / tree work at height',
    alone: 'Working alone / lone post',
  })
  expect(await under('cleaning')).toMatchObject({ checklist: 'Baseboards & trim wiped' })
  // With no hazards there are no roles to offer, but the picker was changed before, so its first
  // options are drawn again.
  expect(await under('trade')).toMatchObject({
    roles: ['Plumber', 'Nurse'],
    incident: 'Burn',
    talk: ['talk', 'Toolbox talk'],
    texts: ['Workers Job site', 'Workers'],
    checklist: null,
  })
})
