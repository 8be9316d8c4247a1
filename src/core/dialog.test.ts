import { afterAll, beforeAll, expect, test } from 'vitest'
import { expectAccessible } from '../../tests/accessibility'
import { startBackend, type TestBackend } from '../../tests/backend'
import { PHONE } from '../../tests/browser'
import { workbench } from '../../tests/workbench'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

const OPEN = `load('/src/core/dialog.ts').then(({ openDialog }) => {
  window.answer = 'open'
  openDialog({
    title: 'Record payment',
    note: 'Invoice INV-000476',
    fields: [
      { name: 'amount', label: 'Amount', type: 'number', required: true },
      { name: 'method', type: 'select', value: 2, options: ['1', { value: '2', label: 'Cheque' }] },
      { name: 'notes', type: 'textarea', value: '<b>"as typed"</b>' },
      { name: 'sure', label: 'Checked', type: 'checkbox', required: true },
    ],
    validate: ({ amount }) => (Number(amount) > 100 ? 'That is more than is due.' : null),
  }).then((values) => (window.answer = values))
})`

test('the dialog keeps the keyboard, says what is missing and gives the focus back', async () => {
  const page = await workbench(backend, { markup: '<button id="opener">Pay</button><button>Behind</button>' })
  const answer = () => page.evaluate(() => (window as any).answer)
  const focused = () => page.evaluate(() => document.activeElement?.id || document.activeElement?.textContent)
  await page.focus('#opener')
  await page.evaluate(OPEN)

  expect(await focused()).toBe('dlg-amount')
  await expectAccessible(page, '.dlg')
  expect(await page.inputValue('#dlg-method')).toBe('2')
  expect(await page.inputValue('#dlg-notes')).toBe('<b>"as typed"</b>')
  await page.keyboard.press('Shift+Tab')
  expect(await focused()).toBe('Save')
  await page.keyboard.press('Tab')
  expect(await focused()).toBe('dlg-amount')

  await page.keyboard.press('Enter')
  expect(await page.textContent('.dlg .msg')).toBe('Amount is required.')
  await page.keyboard.type('500')
  await page.keyboard.press('Enter')
  expect(await page.textContent('.dlg .msg')).toBe('Checked is required.')
  expect(await focused()).toBe('dlg-sure')
  await page.keyboard.press('Space')
  await page.keyboard.press('Enter')
  expect(await page.textContent('.dlg .msg')).toBe('That is more than is due.')
  await page.fill('#dlg-notes', 'one')
  await page.press('#dlg-notes', 'End')
  await page.press('#dlg-notes', 'Enter')
  expect(await answer()).toBe('open')
  await page.fill('#dlg-amount', '99.5')
  await page.click('text=Save')
  expect(await answer()).toEqual({ amount: '99.5', method: '2', notes: 'one\n', sure: true })
  expect(await focused()).toBe('opener')

  for (const leave of [
    () => page.keyboard.press('Escape'),
    () => page.click('text=Cancel'),
    () => page.mouse.click(5, 5),
  ]) {
    await page.evaluate(OPEN)
    await leave()
    expect(await answer()).toBeNull()
    expect(await focused()).toBe('opener')
  }
})

test('an overlay of a module behaves like a dialog', async () => {
  const page = await workbench(backend, { ...PHONE, markup: '<button id="opener">Open</button>' })
  const add = (content: string) =>
    page.evaluate((inside) => {
      document.getElementById('opener')!.focus()
      const overlay = document.createElement('div')
      overlay.id = 'sheet'
      overlay.style.cssText = 'position:fixed;inset:0'
      overlay.innerHTML = inside
      overlay.querySelector('button')?.addEventListener('click', () => overlay.remove())
      document.body.append(overlay)
    }, content)
  const focused = () => page.evaluate(() => document.activeElement?.id)
  await page.evaluate(async () => void (await load('/src/business/index.ts')))

  await add('<input id="first"><button>Close</button>')
  await expect.poll(focused).toBe('sheet')
  expect(await page.getByRole('dialog').count()).toBe(1)
  await page.keyboard.press('Shift+Tab')
  await page.keyboard.press('Tab')
  expect(await focused()).toBe('first')
  await page.keyboard.press('Escape')
  await expect.poll(focused).toBe('opener')
  expect(await page.locator('#sheet').count()).toBe(0)

  await add('<button>Save</button>')
  await expect.poll(focused).toBe('sheet')
  await page.keyboard.press('Escape')
  expect(await page.locator('#sheet').count()).toBe(1)
})
