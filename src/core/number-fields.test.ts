/*
 * Checks in a browser page how number fields are read: what a form's listeners hear, what is
 * refused, and when the page's language decides what a dot means. The tests share one backend, and
 * those that need a page open their own with the same markup. They switch on the module's
 * listeners first, then type and click from outside and compare value, focus and notice. The last
 * test only searches the sources.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startBackend, type TestBackend } from '../../tests/backend'
import { workbench } from '../../tests/workbench'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

const markup = `<form>
  <input id="price" inputmode="decimal" aria-label="Price"> <input id="tax" inputmode="decimal" max="100" aria-label="Tax">
  <input id="days" inputmode="numeric" min="1" aria-label="Days"> <button>Save</button> <button type="reset">Reset</button>
</form>`

test('whoever listens to a number field hears the number, and nothing of what can’t be read', async () => {
  const page = await workbench(backend, { markup })
  await page.evaluate(async () => {
    const heard: string[] = ((window as any).heard = [])
    ;(await load('/src/core/number-fields.ts')).readNumberFields()
    const form = document.querySelector('form')!
    // Bound to the form, this runs after the module's capturing listener on the document, so it
    // hears the rewritten value, or nothing where that listener has stopped the event.
    form.addEventListener('change', ({ target }) => heard.push((target as HTMLInputElement).value))
    form.addEventListener('submit', (event) => {
      event.preventDefault()
      heard.push('saved')
    })
  })
  // Taking the list empties it, so each comparison sees only what came since the last one.
  const heard = () => page.evaluate(() => (window as any).heard.splice(0))
  const notice = () => page.locator('.toast').last().textContent()

  // The max of 100 sets 9,975 apart from 1,250: digitsOf hands it to digitsIn, and here the comma
  // has to count as a decimal one.
  for (const [field, typed, read] of [
    ['#price', '12,50', '12.50'],
    ['#price', '1,250', '1250'],
    ['#tax', '9,975', '9.975'],
  ] as const) {
    await page.fill(field, typed)
    await page.press(field, 'Tab')
    expect([await heard(), await page.inputValue(field)]).toEqual([[read], read])
  }
  await page.fill('#price', '50,03')
  await page.press('#price', 'Enter')
  expect(await heard()).toEqual(['50.03', 'saved'])

  for (const [field, typed, refusal] of [
    ['#price', '1,2,3', "“1,2,3” can't be read as a number. Write it like 1250.50 or 1250,50."],
    ['#days', '2,5', 'Enter a whole number in place of 2.5.'],
    ['#days', '0', 'Enter 1 or more in place of 0.'],
    ['#tax', '200', 'Enter 100 or less in place of 200.'],
  ] as const) {
    await page.fill(field, typed)
    await page.click('text=Save')
    expect([await heard(), await page.inputValue(field), await notice()]).toEqual([[], typed, refusal])
    expect(await page.evaluate(() => `#${document.activeElement!.id}`)).toBe(field)
    await page.click('text=Reset')
  }
  // Reset empties the tax field but leaves its custom validity behind. The click makes
  // settleFocused read every invalid field again before the browser checks the form, so the empty
  // one passes.
  await page.click('text=Save')
  expect(await heard()).toEqual(['saved'])
})

test('the language counts for what somebody has just typed, once', async () => {
  const page = await workbench(backend, { markup })
  await page.evaluate(async () => {
    document.documentElement.lang = 'de'
    ;(await load('/src/core/number-fields.ts')).readNumberFields()
    document.querySelector('form')!.addEventListener('submit', (event) => event.preventDefault())
  })
  const price = page.locator('#price')
  const type = async (typed: string, first = 'ControlOrMeta+a') => {
    await price.focus()
    await page.keyboard.press(first)
    await page.keyboard.type(typed)
    await page.keyboard.press('Tab')
    return price.inputValue()
  }
  expect(await type('1.250')).toBe('1250')
  expect(await type('2,375')).toBe('2.375')
  // What the page has written stays what it is, however often it is read and whoever changes its end.
  await page.click('text=Save')
  expect(await price.inputValue()).toBe('2.375')
  await page.evaluate(() => Object.assign(document.querySelector('#price')!, { value: '1.125' }))
  await price.focus()
  await page.click('text=Save')
  expect(await price.inputValue()).toBe('1.125')
  await price.focus()
  await page.keyboard.press('End')
  // Backspace leaves 1.12, which still starts with the "1." kept in begun, so the added 6 doesn't
  // make it a newly typed number.
  expect(await type('6', 'Backspace')).toBe('1.126')
  // With everything selected, the first key leaves just 1, which no longer starts with "1.", so
  // the value counts as typed and German reads the dot as grouping.
  expect(await type('1.127')).toBe('1127')
  // What is kept while somebody is typing is read later, when nobody has typed it.
  await price.fill('1.190')
  const kept = () => page.evaluate(async () => (await load('/src/core/controls.ts')).textIn('price'))
  expect(await kept()).toBe('1190')
  await page.evaluate(() => Object.assign(document.querySelector('#price')!, { value: '1.125' }))
  expect(await kept()).toBe('1.125')
})

test('no field is of the type that drops commas', () => {
  // The paths are relative, so the tests have to run from the folder that holds src.
  const files = readdirSync('src', { recursive: true, encoding: 'utf8' }).filter((file) =>
    /(\.html|[^t]\.ts)$/.test(file),
  )
  const dropping = files.filter((file) => /<input[^>]* type="?number/.test(readFileSync(join('src', file), 'utf8')))
  expect(dropping).toEqual([])
})
