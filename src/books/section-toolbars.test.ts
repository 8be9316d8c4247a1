/*
 * Runs the section toolbars in a real page against a test backend. One test follows the invoice
 * form as it trades places with its list, by button and by script; the other checks that the short
 * list of recent invoices leads to another view.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startBackend, type TestBackend } from '../../tests/backend'
import { openInvoices } from '../../tests/fixtures/invoices'
import { workbench } from '../../tests/workbench'
import type {} from './section-toolbars'

let backend: TestBackend
// `void` keeps the assigned backend from becoming the hook's return value.
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend?.close())

test('the form takes the place of its list and gives it back', async () => {
  const page = await openInvoices(backend)
  await page.evaluate(async () => {
    await load('/src/books/section-toolbars.ts')
    window.WF.initSectionToolbars!()
  })
  const shown = () =>
    page.evaluate(() => {
      // `checkVisibility` also sees a hidden ancestor, which is needed because the toolbar hides
      // the panel and not the list itself.
      const visible = (selector: string) => document.querySelector<HTMLElement>(selector)!.checkVisibility()
      return { list: visible('#invoices-body'), figures: visible('#inv-tiles'), back: visible('.page-backbar') }
    })
  const [list, form] = [
    { list: true, figures: true, back: false },
    { list: false, figures: false, back: true },
  ]
  expect(await shown()).toEqual(list)
  expect(await page.getByRole('searchbox').count()).toBe(1)
  await page.click('text=+ New invoice')
  expect(await shown()).toEqual(form)
  await page.click('text=← Back to list')
  expect(await shown()).toEqual(list)
  // The handle that the toolbar leaves on `window` must do the same as the button.
  await page.evaluate(() => window.__invReveal!.openForm!())
  expect(await shown()).toEqual(form)
})

test('the operator’s list of invoices leads to the view that writes one', async () => {
  const markup = `<section class="panel"><table><tbody id="recent-invoices"></tbody></table></section>`
  const page = await workbench(backend, { markup })
  await page.evaluate(async () => {
    await load('/src/books/section-toolbars.ts')
    // The view's name goes into the page title, where the test can read it after the click.
    window.__showView = (view) => void (document.title = view)
    window.WF.initSectionToolbars!()
  })
  await page.click('text=+ New invoice')
  expect(await page.title()).toBe('view-new-invoice')
})
