/*
 * Runs the address suggestions in a Playwright page and checks what the fields hold and how often
 * the service was asked. Most tests start with `open`, which loads the address code and collects
 * the requests it sends, then enter text through `type`, key by key. The sign-up test goes without
 * `open`, because it loads the separate street search. Where nothing more may be asked, a wait of
 * 400 ms outlasts the 280 ms pause that comes before a request.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { backendForTest } from '../../../tests/backend'
import { PHONE } from '../../../tests/browser'
import { workbench } from '../../../tests/workbench'

/**
 * The markup has one case for each way of filling: fields named alike by `cu-`, a panel whose
 * names merely contain city and state, and a textarea with nothing around it. The last three
 * inputs must get no suggestions.
 */
const FORM = `<form><input id="cu-address"><input id="cu-city"><input id="cu-province"><input id="cu-postal">
  <select id="cu-country"><option>Mexico<option>Canada</select><input id="mail-addr-email"><input id="any-addr" data-no-address></form>
  <div class="panel"><input name="siteaddr"><input name="siteCity"><input name="siteState"></div>
  <textarea name="address"></textarea><p data-addr-zip></p><input id="plain">`

test('an address picked from the suggestions fills the fields around it', async () => {
  const { page, asked } = await open(FORM)
  const list = page.locator('.suggestions')
  await type(page, '#cu-address', '24 alder row')
  await expect.poll(() => list.getByRole('option').count()).toBe(1)
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  expect(await values(page, 'address', 'city', 'province', 'postal', 'country')).toEqual([
    '24 Alder Row SW',
    'Calgary',
    'AB',
    expect.stringMatching(/^T2\w \d\w\d$/),
    'Canada',
  ])
  // The picked point stays with the field as data attributes, from which `driveKm` can later
  // measure without a search.
  expect(await page.locator('#cu-address').getAttribute('data-lat')).toMatch(/^5\d\.\d+$/)
  // Filling the field sends an input event of its own. That must neither start a second search nor
  // open the list again, so the count stays at the one request the typing caused.
  await page.waitForTimeout(400)
  expect([asked.length, await list.isVisible()]).toEqual([1, false])

  // Named unlike its field: the nearest panel takes the parts. Without any, the field keeps the whole address.
  await type(page, '[name=siteaddr]', 'kingsway vancouver')
  // The second suggestion is taken, so a click has to choose the row it lands on and not simply
  // the first.
  await list.getByRole('option').nth(1).click()
  const panel = await page.locator('.panel input').evaluateAll((all) => all.map((one: any) => one.value))
  expect(panel).toEqual(['48 Kingsway', 'Vancouver', 'BC'])
  await type(page, 'textarea', '12 pembina')
  await list.getByRole('option').first().click()
  expect(await page.inputValue('textarea')).toMatch(/^12 Pembina Highway, Winnipeg, MB R3. ..., Canada$/)

  // Four fields that must stay silent: an id with "email" in it, one marked `data-no-address`, one
  // that doesn't mention an address, and an address field with two letters where three are needed.
  const before = asked.length
  for (const field of ['#mail-addr-email', '#any-addr', '#plain']) await type(page, field, 'calgary')
  await type(page, '#cu-address', '24')
  await page.waitForTimeout(400)
  expect(asked.length).toBe(before)
})

test('the list obeys the keyboard and leaves the form and the dialog around it alone', async () => {
  const { page } = await open('')
  await page.evaluate(() => {
    const { WF } = window as any
    WF._dlg({ title: 'New visit', fields: [{ name: 'address', label: 'Address' }] })
  })
  // The dialog brings its field after the address code has started, so this also shows that later
  // fields are served.
  await type(page, '#dlg-address', 'calgary')
  const chosen = () => page.locator('.suggestions [aria-selected=true]').getAttribute('data-at')
  await page.locator('.suggestions').waitFor()
  // Down to 0, down to 1, up to 0.
  for (const key of ['ArrowDown', 'ArrowDown', 'ArrowUp']) await page.keyboard.press(key)
  expect(await chosen()).toBe('0')
  // At most six suggestions are asked for, so the last is number 5. Seven presses from 0 go beyond
  // it, and the choice has to stop there instead of starting over.
  for (let press = 0; press < 7; press++) await page.keyboard.press('ArrowDown')
  expect(await chosen()).toBe('5')
  // The first Escape closes only the list. The dialog goes with the Escape at the end of the test,
  // when no list is open.
  await page.keyboard.press('Escape')
  expect(await page.locator('.suggestions').isVisible()).toBe(false)
  expect(await page.locator('.dlg').count()).toBe(1)

  // As when a phone's keyboard leaves no room below.
  await page.setViewportSize({ width: 390, height: 330 })
  await type(page, '#dlg-address', 'elbow')
  await page.locator('.suggestions').waitFor()
  const [list, field] = await Promise.all(
    ['.suggestions', '#dlg-address'].map((place) => page.locator(place).boundingBox()),
  )
  // The list has to open above the field, wholly within the window, with its lower edge 4 pixels
  // over the field's upper one.
  expect(list!.y).toBeGreaterThanOrEqual(0)
  expect(list!.y + list!.height).toBe(field!.y - 4)
  await page.locator('.suggestions [role=option]').first().click()
  expect(await page.inputValue('#dlg-address')).toMatch(/Elbow/)
  expect(await page.locator('.dlg').count()).toBe(1)
  await page.keyboard.press('Escape')
  await page.locator('.dlg').waitFor({ state: 'detached' })
})

test('distances come from picked points, typed text or not at all', async () => {
  const { page, asked } = await open(
    '<input id="from" data-lat="51" data-lng="-114"><input id="to" value="24 Alder Row, Calgary">',
  )
  // The browser offers elements with an id as properties of `window`, hence `from` and `to`.
  const answers = await page.evaluate(async () => {
    const { WF, from, to } = window as any
    return [
      await WF.driveKm(from, to),
      await WF.driveRoute({ lat: 51, lng: -114 }, { lat: 51.1, lng: -114 }),
      await WF.driveRoute({ lat: 51, lng: -114 }, { lat: 51, lng: -114 }),
      await WF.driveRoute('24 Alder Row', '12 Nowhere Street'),
      await WF.geocodeAddr('  '),
      WF.addrReady(),
    ]
  })
  // In order: one end picked and one typed, two points, the same point twice, whose distance of 0
  // counts as no route, an address that can't be found, and blank text.
  expect(answers).toEqual([expect.any(Number), { km: 14.455, min: 20 }, null, null, null, true])
  // One search for the typed end of `driveKm` and two for the pair of texts. Points and blank text
  // need none.
  expect(asked.filter((address) => address.includes('/search')).length).toBe(3)
})

// An empty key differs from a missing one here: `open` writes the empty one over the configured
// key, while without the argument the configured key stays.
test('without a key nothing is asked', async () => {
  const { page, asked } = await open(FORM, '')
  await type(page, '#cu-address', '24 alder row')
  await page.waitForTimeout(400)
  expect(await page.evaluate(() => (window as any).WF.driveRoute('24 Alder Row', 'Calgary'))).toBeNull()
  expect(asked).toEqual([])
})

test('the sign-up form finds streets and the country of the browser', async () => {
  const page = await workbench(await backendForTest(), {
    ...PHONE,
    markup: `<div class="field"><input id="street"></div><input id="city"><input id="state"><input id="zip">
      <select id="country"><option>Mexico<option>Canada</select>`,
  })
  await page.evaluate(async () => {
    await load('/src/core/addresses/streets.ts')
    const { WrenfoldGeo } = window as any
    WrenfoldGeo.detectCountry('country')
    // The point is noted before the error is thrown, so the checks below can tell that the
    // callback ran and that its failure did no harm to the filled fields.
    const onPick = (found: any) => {
      ;(window as any).point = found.geometry.coordinates
      throw new Error('no')
    }
    WrenfoldGeo.attach({ street: 'street', city: 'city', state: 'state', postal: 'zip', country: 'country', onPick })
  })
  expect(await page.inputValue('#country')).toBe('Canada')
  // Moves the list off Canada, so that only the picked address can bring it back.
  await page.selectOption('#country', 'Mexico')
  await type(page, '#street', '5 queen street toronto')
  const row = page.locator('.suggestions [role=option]')
  await row.waitFor()
  expect(await row.textContent()).toBe('5 Queen Street E, Toronto, Ontario, Canada')
  await row.click()
  const filled = await page.locator('input, select').evaluateAll((all) => all.map((one: any) => one.value))
  expect(filled).toEqual(['5 Queen Street E', 'Toronto', 'Ontario', expect.stringMatching(/^M4/), 'Canada'])
  // Longitude comes first in the coordinates, and Toronto's is a little below -79.
  expect(await page.evaluate(() => (window as any).point[0])).toBeLessThan(-79)
  expect(await row.isVisible()).toBe(false)
})

/**
 * Opens a page with the given markup and the address code. `asked` goes on growing as the page
 * sends requests, so tests compare its length before and after a step.
 */
async function open(markup: string, key?: string): Promise<{ page: Page; asked: string[] }> {
  const page = await workbench(await backendForTest(), { markup })
  const asked: string[] = []
  page.on('request', (request) => request.url().includes('/addresses/v1/') && asked.push(request.url()))
  await page.evaluate(async (ADDRESS_KEY) => {
    // Has to come before the imports below, since the service reads its key once, while it loads.
    if (ADDRESS_KEY != null) Object.assign((window as any).WRENFOLD_CONFIG, { ADDRESS_KEY })
    await load('/src/business/index.ts')
    await load('/src/core/addresses/index.ts')
  }, key)
  return { page, asked }
}

/**
 * Empties the field, then presses one key after another, so that the page gets an input event for
 * each letter as from a person.
 */
async function type(page: Page, field: string, text: string): Promise<void> {
  await page.fill(field, '')
  await page.locator(field).pressSequentially(text)
}

function values(page: Page, ...endings: string[]): Promise<string[]> {
  return Promise.all(endings.map((ending) => page.inputValue(`#cu-${ending}`)))
}
