/*
 * Runs the list of shared links in a page against a test backend, from planted rows to the dialog
 * and back to the database. The list and the share dialog are mounted from their own HTML, and
 * rows are compared by the text they show. One link is then sent to a new address, and at last the
 * reading is made to fail. The steps build on one another, so they can't be reordered freely.
 */
import { resolve } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { idOf, otherFirm } from '../../../backend/seed/world'
import { expandIncludes } from '../../../build/includes'
import { expectAccessible } from '../../../tests/accessibility'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { workbench } from '../../../tests/workbench'
import type {} from './list'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend?.close())

test('shared links tell whether they were opened, and open the window to send them again', async () => {
  // Another share of this owner would add a row and break the exact comparison of the list below.
  await backend.sql('delete from document_shares where owner = $1', [otherFirm])
  // The estimate is a day newer than the receipt, so it comes first and stays at place 0
  // throughout the test. The receipt has neither a name nor a document id, so its row has to make
  // do with the e-mail address.
  await backend.sql(
    `insert into document_shares (owner, doc_type, doc_id, doc_number, recipient_name, recipient_email, share_token, shared_at, viewed_at, view_count)
     values ($1, 'estimate', $2, 'EST-2', 'Osei', 'osei@example.com', 'tok-2', now(), now(), 3),
       ($1, 'receipt', null, 'RCPT-1', null, 'kim@example.com', 'tok-1', now() - interval '1 day', null, 0)`,
    [otherFirm, idOf('estimate 2')],
  )
  const views = ['src/sales/shares/list.html', 'src/business/share/dialog.html']
  const includes = views.map((view) => `<!-- include ${resolve(view)} -->`).join('\n')
  const markup = `<main class="main">${expandIncludes(includes, import.meta.filename)}</main>`
  const page = await workbench(backend, { as: 'other', markup, expectedErrors: /status of 500/ })
  await page.evaluate(async (id) => {
    await load('/src/business/index.ts')
    await load('/src/sales/shares/list.ts')
    document.getElementById('view-shares')!.classList.add('active')
    window.WF.setupShareModal()
    await window.WF.initShares!({ id })
  }, otherFirm)
  // Columns 0, 1 and 3 are the document, the recipient and the state. Column 2 is left out because
  // its date and time differ with each run.
  const rows = () =>
    page
      .locator('#shares-list tr')
      .evaluateAll((lines) =>
        lines.map((line) => [0, 1, 3].map((column) => line.children[column]!.textContent!.replace(/\s+/g, ' ').trim())),
      )
  expect(await rows()).toEqual([
    ['Estimate EST-2', 'Osei osei@example.com', 'viewed 3×'],
    ['Receipt RCPT-1', 'kim@example.com', 'not viewed'],
  ])
  await expectAccessible(page)

  const dialog = page.locator('#share-modal')
  const link = async (place: number) => {
    await page.getByRole('button', { name: 'Link', exact: true }).nth(place).click()
    const shown = [await page.innerText('#share-title'), await page.inputValue('#share-link')]
    return shown
  }
  expect(await link(0)).toEqual(['Share estimate EST-2', expect.stringMatching(/\/app\/estimate\.html\?t=tok-2$/)])
  // What most people came to do stands out.
  expect(await page.getAttribute('#share-send', 'class')).toBe('btn')
  await page.fill('#share-email', 'new@example.com')
  await page.click('#share-send')
  await page.getByText('Email sent to new@example.com ✓').waitFor()
  // The row is polled, since the new address may reach the list later than the message appears.
  // The name has to stay as it was.
  await expect.poll(async () => (await rows())[0]![1]).toBe('Osei new@example.com')
  const activity = 'select module, action from admin_audit where target_id = $1'
  await expect.poll(() => backend.sql(activity, [idOf('estimate 2')])).toEqual([{ module: 'estimate', action: 'sent' }])
  await dialog.getByRole('button', { name: 'Done' }).click()
  expect(await link(1)).toEqual(['Share receipt RCPT-1', expect.stringMatching(/\/app\/share\.html\?t=tok-1$/)])
  await dialog.getByRole('button', { name: 'Done' }).click()

  // From here on each request for the shares is answered with an error. The reload has to say so
  // and still leave the two rows that were drawn before.
  await page.route('**/document_shares*', (route) => route.fulfill({ status: 500, json: { message: 'down' } }))
  await page.evaluate(() => window.__reloadShares!())
  expect(await page.getByText('could not be loaded').isVisible()).toBe(true)
  expect(await rows()).toHaveLength(2)
})
