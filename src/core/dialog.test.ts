/*
 * Drives forms, modals, action sheets and toasts in a browser page, with real key presses and
 * clicks, against one backend that all tests share. Each test gets a page of its own from
 * `workbench` and imports the modules inside it with `load`. What a test needs to read or call
 * later is left on `window`, since the page and the test don't share variables. The steps within a
 * test build on each other: the focus and the values left by one are where the next begins.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { expectAccessible } from '../../tests/accessibility'
import { startBackend, type TestBackend } from '../../tests/backend'
import { PHONE } from '../../tests/browser'
import { workbench } from '../../tests/workbench'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

/**
 * Runs as text inside the page. `answer` starts as 'open', which tells a dialog that still waits
 * from a cancelled one, whose answer is null. The callback returns nothing, so `evaluate` waits
 * until the dialog has been opened and not until it is answered.
 */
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
  // The field's value is the number 2 and the option's is the string '2'; they have to match all
  // the same, or the select would show '1'.
  expect(await page.inputValue('#dlg-method')).toBe('2')
  expect(await page.inputValue('#dlg-notes')).toBe('<b>"as typed"</b>')
  // Backwards from the first field comes the last button, and forwards from there the first field
  // again: the button "Behind" is out of reach.
  await page.keyboard.press('Shift+Tab')
  expect(await focused()).toBe('Save')
  await page.keyboard.press('Tab')
  expect(await focused()).toBe('dlg-amount')

  await page.keyboard.press('Enter')
  expect(await page.textContent('.dlg .msg')).toBe('Amount is required.')
  // Typed without choosing a field: the refusal has put the focus on the amount. The next one puts
  // it on the checkbox, where Space ticks it.
  await page.keyboard.type('500')
  await page.keyboard.press('Enter')
  expect(await page.textContent('.dlg .msg')).toBe('Checked is required.')
  expect(await focused()).toBe('dlg-sure')
  await page.keyboard.press('Space')
  await page.keyboard.press('Enter')
  // `validate` has its say only once no required field is missing, so 500 is refused here and not
  // earlier.
  expect(await page.textContent('.dlg .msg')).toBe('That is more than is due.')
  await page.fill('#dlg-notes', 'one')
  await page.press('#dlg-notes', 'End')
  // In a textarea Enter makes a new line and doesn't confirm, hence the 'one\n' in the answer
  // below.
  await page.press('#dlg-notes', 'Enter')
  expect(await answer()).toBe('open')
  await page.fill('#dlg-amount', '99.5')
  await page.click('text=Save')
  // A number field answers with the text that was entered, a checkbox with a boolean.
  expect(await answer()).toEqual({ amount: '99.5', method: '2', notes: 'one\n', sure: true })
  expect(await focused()).toBe('opener')

  for (const leave of [
    () => page.keyboard.press('Escape'),
    () => page.click('text=Cancel'),
    () => page.mouse.click(5, 5),
  ]) {
    // Sets `answer` back to 'open' each time, so the null below belongs to this way out and not to
    // the one before.
    await page.evaluate(OPEN)
    await leave()
    expect(await answer()).toBeNull()
    expect(await focused()).toBe('opener')
  }
})

test('a photo that can’t be read doesn’t look as if it were there', async () => {
  const page = await workbench(backend)
  await page.evaluate(async () => {
    await load('/src/core/device/index.ts')
    const { openDialog } = await load('/src/core/dialog.ts')
    void openDialog({ fields: [{ name: 'photo', type: 'photo' }] })
  })
  // A single byte that can't be decoded as a picture, whatever its name and type say.
  await page.setInputFiles('#dlg-photo', { name: 'leak.heic', mimeType: 'image/heic', buffer: Buffer.from('?') })
  await page.getByText("That photo can't be read. Take another one.").waitFor()
  expect(await page.inputValue('#dlg-photo')).toBe('')
})

test('markup with behaviour of its own behaves like a dialog', async () => {
  const page = await workbench(backend, { ...PHONE, markup: '<button id="opener">Open</button>' })
  const add = (content: string) =>
    page.evaluate(async (inside) => {
      const { showModal } = await load('/src/core/modal.ts')
      const { safe } = await load('/src/core/html.ts')
      // A closing dialog gives the focus back to the element that had it before, so the opener has
      // to hold it first.
      document.getElementById('opener')!.focus()
      const dialog = showModal(safe(inside))
      dialog.id = 'sheet'
      dialog.querySelector('button')?.addEventListener('click', () => dialog.close())
    }, content)
  const focused = () => page.evaluate(() => document.activeElement?.id)

  await add('<h2>Photo</h2><input id="first"><button>Close</button>')
  // Unlike `openDialog`, which focuses its first field, this leaves the focus on the dialog itself
  // until somebody presses Tab.
  expect(await focused()).toBe('sheet')
  expect(await page.getByRole('dialog', { name: 'Photo' }).count()).toBe(1)
  await page.keyboard.press('Shift+Tab')
  await page.keyboard.press('Tab')
  expect(await focused()).toBe('first')
  await page.keyboard.press('Escape')
  expect(await focused()).toBe('opener')
  await expect.poll(() => page.locator('#sheet').count()).toBe(0)

  await add('<button>Save</button>')
  expect(await focused()).toBe('sheet')
  // With "Save" as its only button, the sheet must not go away by Escape or by a click beside it.
  // Pressed three times, because browsers may close a dialog on a repeated Escape even when the
  // page refused the first.
  for (const _press of [1, 2, 3]) await page.keyboard.press('Escape')
  await page.mouse.click(5, 5)
  expect(await page.locator('#sheet').isVisible()).toBe(true)

  // What the page says meanwhile lies over the dialog, can be pressed away there and outlives it.
  await page.evaluate(async () => {
    const { toast } = await load('/src/core/toast.ts')
    toast('Saved')
    toast('Sent')
  })
  await page.click('text=Saved')
  await page.click('#sheet button')
  await expect.poll(() => page.locator('#sheet').count()).toBe(0)
  expect(await page.locator('.toast:visible').allInnerTexts()).toEqual(['Sent'])
})

test('an action that opens a window is answered, and what the page says afterwards can be read', async () => {
  const page = await workbench(backend)
  await page.evaluate(async () => {
    const { toast } = await load('/src/core/toast.ts')
    const { chooseAction } = await load('/src/core/sheet.ts')
    toast('Before')
    const print = async () => {
      window.open('', '_blank', 'width=300,height=300')
      return 'printed'
    }
    void chooseAction('Ann Lee', [{ label: 'Print', run: print }]).then((answer: unknown) => toast(answer))
  })
  // Waited for before the click, as the window could otherwise open before anybody listens.
  const opened = page.waitForEvent('popup')
  await page.getByRole('button', { name: 'Print' }).click()
  await opened
  await page.getByText('printed').waitFor()
  expect(await page.locator('.toast:visible').allInnerTexts()).toEqual(['Before', 'printed'])
})

test('a double click opens a dialog, and doesn’t leave it at once', async () => {
  const page = await workbench(backend, { markup: '<button id="opener">Open</button>' })
  await page.evaluate(async () => {
    const [{ showModal }, { safe }] = [await load('/src/core/modal.ts'), await load('/src/core/html.ts')]
    document.getElementById('opener')!.onclick = () => showModal(safe('<p>Sure?</p><button>Cancel</button>'))
    document.body.addEventListener('click', ({ target }) => {
      if ((target as Element).textContent === 'Cancel') (target as Element).closest('dialog')!.close()
    })
  })
  // The first click opens the dialog and the second lands at the same spot, now on top of it or
  // beside it. It must not count as a click outside, while the single click further down must.
  await page.dblclick('#opener')
  expect(await page.getByText('Sure?').isVisible()).toBe(true)
  await page.mouse.click(5, 5)
  await page.getByText('Sure?').waitFor({ state: 'detached' })
})

test('a form that saves keeps what was typed until that has worked, and saves once', async () => {
  const page = await workbench(backend)
  await page.evaluate(async () => {
    const { openDialog } = await load('/src/core/dialog.ts')
    const sent: string[] = []
    const fields = [{ name: 'name', value: 'Ana' }]
    // Three tries with three outcomes: the first is refused with a message, the second throws as a
    // lost connection does, and the third answers false, which means no fault.
    const save = async ({ name }: Record<string, string>) => {
      sent.push(name!)
      // Holds the work until the test calls `window.go()`. Each try puts a new `go` there, so one
      // call releases one try.
      await new Promise((go) => Object.assign(window, { go }))
      if (sent.length === 2) throw new Error('Failed to fetch')
      return sent.length === 1 && 'That name is taken.'
    }
    Object.assign(window, { sent })
    openDialog({ title: 'New client', fields, save }).then((answer: unknown) => Object.assign(window, { answer }))
  })
  const goOn = () => page.evaluate(() => (window as any).go())
  const message = () => page.textContent('.dlg .msg')
  // While the first try is held, neither the second click may send again nor Escape close the
  // form.
  await page.dblclick('.dlg-ok')
  await page.keyboard.press('Escape')
  expect(await page.getAttribute('.dlg-ok', 'aria-busy')).toBe('true')
  expect(await page.evaluate(() => (window as any).sent)).toEqual(['Ana'])
  await goOn()
  await expect.poll(message).toBe('That name is taken.')
  await page.fill('#dlg-name', 'Ana R')
  await page.keyboard.press('Enter')
  await goOn()
  await expect.poll(message).toContain('the connection dropped')
  await page.click('.dlg-ok')
  await goOn()
  // The third try sends the name again without its being retyped: the form kept it through the
  // failure.
  await expect.poll(() => page.evaluate(() => (window as any).answer)).toEqual({ name: 'Ana R' })
})
