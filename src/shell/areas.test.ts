/*
 * Checks that a form sent before its area's code arrives is submitted exactly once afterwards. A
 * made-up area plays the slow download: it stays pending until the test calls arrive(), and sent
 * collects what the form's own listener receives.
 */
import { readFile } from 'node:fs/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startBackend, type TestBackend } from '../../tests/backend'
import { workbench } from '../../tests/workbench'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

test('a form that is sent before its code is there is sent once', async () => {
  const markup =
    '<section class="view active" id="view-tools"><form><input id="name"><button>Add</button></form></section>'
  const page = await workbench(backend, { markup })
  await page.addScriptTag({ content: await readFile('src/shell/early-press.js', 'utf8') })
  await page.evaluate(async () => {
    const { laterAreas, fetchLaterAreas } = await load('/src/shell/areas.ts')
    const sent: string[] = []
    const wire = () =>
      document.querySelector('form')!.addEventListener('submit', (event) => {
        event.preventDefault()
        sent.push(document.querySelector('input')!.value)
      })
    // wire() runs as the argument, before the promise resolves, so the listener is in place when
    // the held press is repeated.
    laterAreas([() => new Promise<void>((arrive) => Object.assign(window, { sent, arrive: () => arrive(wire()) }))])
    // Not awaited: it settles only after arrive(), which the test calls later.
    void fetchLaterAreas()
  })
  await page.fill('#name', 'Saw')
  await page.getByRole('button', { name: 'Add' }).click()
  await page.waitForTimeout(250)
  await page.evaluate(() => (window as any).arrive())
  await page.waitForTimeout(400)
  expect(await page.evaluate(() => (window as any).sent)).toEqual(['Saw'])
})
