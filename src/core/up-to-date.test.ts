/*
 * Checks in a browser page when a view reads its data, when it draws, and what has to survive in
 * between. All but the last test register a small view inside the page, act on it from outside by
 * keys and presses, and compare what was counted, told or shown. Functions given to
 * `page.evaluate` run in the page and can't see the test's variables, so values travel as
 * arguments or are left on `window`. One backend is started for the whole file and closed at the
 * end.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startBackend, type TestBackend } from '../../tests/backend'
import { workbench } from '../../tests/workbench'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

/**
 * `#new` lies in the same view as the list but outside `#tools`, the only part the tests' `draw`
 * functions fill here, so its text can outlive a drawing.
 */
const MARKUP = `<section class="view active" id="view-home"></section>
  <section class="view" id="view-tools"><form><input id="new"></form><ul id="tools"></ul></section>`

test('a view reads anew when it is opened, at news and with the signal, and never over what somebody enters', async () => {
  const page = await workbench(backend, { markup: MARKUP })
  await page.evaluate(async () => {
    await load('/src/business/index.ts')
    const { view, openViews } = await load('/src/core/view.ts')
    const { hearNews } = await load('/src/core/up-to-date.ts')
    const { draw, html } = await load('/src/core/html.ts')
    const stored = ['Saw']
    const bench = { stored, reads: 0, draws: 0, news: hearNews }
    Object.assign(window, { bench })
    view({
      id: 'view-tools',
      // Reads and draws are counted apart, because a view may read and then hold the drawing back.
      // The copy keeps a later push to `stored` out of data that was already handed over.
      read: async () => {
        bench.reads++
        return [...stored]
      },
      draw: (tools: string[]) => {
        bench.draws++
        const row = (tool: string) => html`<li data-id="${tool}">${tool} <input data-do="count" value="1"></li>`
        draw(document.getElementById('tools'), html`${tools.map(row)}`)
      },
    })
    openViews('firm')
  })
  // Opening a view takes both steps: the class makes it the active one, and the loader call lets
  // it read.
  const show = (shown: string) =>
    page.evaluate((id) => {
      for (const view of document.querySelectorAll('.view')) view.classList.toggle('active', view.id === id)
      window.WF._runViewLoaders(id)
    }, shown)
  const counts = () => page.evaluate(() => [(window as any).bench.reads, (window as any).bench.draws])
  const add = (tool: string) => page.evaluate((name) => void (window as any).bench.stored.push(name), tool)
  const news = () => page.evaluate(() => (window as any).bench.news())
  const tools = page.locator('#tools li')

  await show('view-tools')
  await expect.poll(counts).toEqual([1, 1])
  await show('view-home')
  await add('Drill')
  await news()
  // Nothing is meant to happen here, and that can't be polled for, so the test leaves time for an
  // unwanted read to show up.
  await page.waitForTimeout(600)
  expect(await counts(), 'while nobody looks').toEqual([1, 1])
  await show('view-tools')
  await expect.poll(() => tools.count()).toBe(2)

  await page.fill('#new', 'Half a na')
  await page.locator('#tools input').first().fill('7')
  await add('Ladder')
  await news()
  await news()
  // Opening the view again made it two reads and two draws. The two pieces of news together add
  // one read, and no draw, because a row's input holds 7 where 1 was drawn.
  await expect.poll(counts).toEqual([3, 2])
  // Leaving the input is not enough to release the drawing while its 7 is still unsaved.
  await page.locator('#new').focus()
  await page.waitForTimeout(1500)
  expect([await tools.count(), await page.locator('#tools input').first().inputValue()]).toEqual([2, '7'])
  // With the drawn value back in place nothing in the list would be lost, so the waiting drawing
  // comes on blur. The text in `#new` doesn't hold it up.
  await page.locator('#tools input').first().fill('1')
  await page.locator('#tools input').first().blur()
  await expect.poll(() => tools.count()).toBe(3)
  expect(await page.inputValue('#new')).toBe('Half a na')

  const before = await counts()
  // The signal's return causes a read, but the tools are the same as before, so nothing is drawn.
  await page.evaluate(() => void window.dispatchEvent(new Event('online')))
  await expect.poll(counts).toEqual([before[0] + 1, before[1]])

  // Another currency, then another language: the same tools are drawn once more, and not over what somebody types.
  for (const [at, change] of [`window.__ccy = '€'`, `localStorage.setItem('wrenfold_lang', 'de')`].entries()) {
    await page.evaluate(change)
    await page.focus('#new')
    await news()
    // In the first round this is two reads past `before`, one for the signal and one for the news,
    // with no draw yet. Leaving the field then brings a third read and the first draw. The second
    // round adds two more reads and one more draw.
    await expect.poll(counts).toEqual([before[0] + 2 + 2 * at, before[1] + at])
    await page.locator('#new').blur()
    await expect.poll(counts).toEqual([before[0] + 3 + 2 * at, before[1] + 1 + at])
  }
  expect(await page.inputValue('#new')).toBe('Half a na')
})

test('what is pressed beside a change that is still being read belongs to the record as it stands then', async () => {
  const page = await workbench(backend, { markup: MARKUP })
  await page.evaluate(async () => {
    const { view } = await load('/src/core/view.ts')
    const { draw, html } = await load('/src/core/html.ts')
    const stored = { name: 'Saw' }
    const told: string[] = []
    let answer = () => {}
    // The wrapper looks `answer` up at the moment of the call, so it reaches the resolver of the
    // pending read and not the empty function from the start.
    Object.assign(window, { bench: { told, answer: () => answer() } })
    const tools = view({
      id: 'view-tools',
      ofRecord: true,
      read: async () => {
        // The first read returns at once so that the view can open. Once something has been told,
        // a read hangs until the test answers it.
        if (told.length) await new Promise<void>((resolve) => void (answer = resolve))
        return { ...stored }
      },
      draw: ({ name }: typeof stored) =>
        draw(
          document.getElementById('tools'),
          html`<li data-id="1">${name} <button data-do="rename">Rename</button> <button data-do="say">Say</button></li>`,
        ),
      respond: {
        // `push` returns the new length, so this handler gives true, whereas `say` gives
        // undefined. The stored name changes before the entry is written.
        rename: () => told.push(`renamed ${Object.assign(stored, { name: 'Drill' }).name}`) > 0,
        say: (_id: string, { name }: typeof stored) => void told.push(`said ${name}`),
      },
    })
    document.getElementById('view-tools')!.classList.add('active')
    await tools.open('1')
  })
  const press = (name: string) => page.getByRole('button', { name }).click()
  const told = () => page.evaluate(() => (window as any).bench.told)
  const answer = () => page.evaluate(() => (window as any).bench.answer())
  await press('Rename')
  // A second press of a key reaches a button that is at work.
  await page.getByRole('button', { name: 'Rename' }).dispatchEvent('click')
  await press('Say')
  // The repeated press of Rename has left no second entry, and Say is still waiting for the read.
  expect(await told()).toEqual(['renamed Drill'])
  await answer()
  // Say was pressed while Saw was on the page, yet it gets the record from the finished read.
  await expect.poll(told).toEqual(['renamed Drill', 'said Drill'])
})

test('what others change keeps what is unfolded, waits for no choice that is saved, and moves under no press', async () => {
  const page = await workbench(backend, { markup: MARKUP })
  await page.evaluate(async () => {
    const { view } = await load('/src/core/view.ts')
    const { hearNews } = await load('/src/core/up-to-date.ts')
    const { draw, html } = await load('/src/core/html.ts')
    const stored = ['Saw']
    const told: string[] = []
    const add = (tool: string) => {
      // New tools go to the front, so the row of Saw moves down under a resting pointer.
      stored.unshift(tool)
      hearNews()
    }
    Object.assign(window, { bench: { told, add } })
    const row = (tool: string) => html`<li data-id="${tool}"><select data-do="lend"><option>Shop<option>Van</select>
      <details><summary>More</summary></details><button data-do="sell">Sell ${tool}</button></li>`
    const tools = view({
      id: 'view-tools',
      ofRecord: true,
      read: async () => [...stored],
      draw: (all: string[]) => draw(document.getElementById('tools'), html`${all.map(row)}`),
      respond: { lend: () => {}, sell: (tool: string) => void told.push(tool) },
    })
    for (const section of document.querySelectorAll('.view')) {
      section.classList.toggle('active', section.id === 'view-tools')
    }
    await tools.open('1')
  })
  const add = (tool: string) => page.evaluate((name) => (window as any).bench.add(name), tool)
  const saw = page.locator('[data-id=Saw]')
  // Van differs from the option first drawn, but its handler has run, so the choice must not hold
  // back the next drawing as half-typed text would.
  await saw.locator('select').selectOption('Van')
  await saw.locator('select').blur()
  await saw.locator('summary').click()
  // The point is measured before Drill arrives and used again afterwards, when another row may lie
  // there.
  const { x, y } = (await saw.getByRole('button').boundingBox())!
  await page.mouse.move(x + 5, y + 5)
  await add('Drill')
  await page.waitForFunction(() => document.querySelector('[data-id=Drill]'))
  await page.mouse.click(x + 5, y + 5)
  // A boolean attribute that is set reads as an empty string; null would mean that the drawing had
  // folded the row up.
  expect(await saw.locator('details').getAttribute('open')).toBe('')
  await saw.getByRole('button').click()
  // Two clicks leave one entry: the one at the old point must not sell what has moved under it.
  expect(await page.evaluate(() => (window as any).bench.told)).toEqual(['Saw'])
})

test('a choice that is changed while it is being saved is saved as it stands in the end', async () => {
  const page = await workbench(backend, { markup: MARKUP })
  await page.evaluate(async () => {
    await load('/src/business/index.ts')
    const { view, openViews } = await load('/src/core/view.ts')
    const saved: string[] = []
    Object.assign(window, { saved })
    document.getElementById('view-home')!.innerHTML =
      '<select data-do="choose"><option>Saw<option>Drill<option>Ladder</select>'
    view({
      id: 'view-home',
      read: async () => 'tools',
      draw: () => {},
      respond: {
        // `value` is taken from the select when the call begins, so a choice made during the 300
        // ms can only be saved by another call.
        async choose(_id: string, _data: string, { value }: HTMLSelectElement) {
          await new Promise((done) => setTimeout(done, 300))
          saved.push(value)
        },
      },
    })
    openViews('firm')
  })
  const select = page.locator('select')
  // `draw` does nothing here, so there is no visible sign of a finished load to wait for.
  await page.waitForTimeout(300)
  await select.focus()
  await select.press('ArrowDown')
  // The first press starts saving Drill, and this one moves on to Ladder while that save is still
  // waiting.
  await select.press('ArrowDown')
  await expect.poll(() => page.evaluate(() => (window as any).saved)).toEqual(['Drill', 'Ladder'])
})

test('a number that is saved with Enter shows in its total at once, and what is typed meanwhile stays', async () => {
  const page = await workbench(backend, { markup: MARKUP })
  await page.evaluate(async () => {
    const { view } = await load('/src/core/view.ts')
    const { draw, html } = await load('/src/core/html.ts')
    const stored = { price: '1' }
    const tools = view({
      id: 'view-tools',
      ofRecord: true,
      async read() {
        // The copy is made before the wait, so a read answers with the price as it was when the
        // read began, even if a save lands meanwhile.
        const now = { ...stored }
        await new Promise((done) => setTimeout(done, 300))
        return now
      },
      draw: ({ price }: typeof stored) =>
        draw(
          document.getElementById('tools'),
          html`<li data-id="1"><input data-do="price" value="${price}"> <output>${price}</output></li>`,
        ),
      respond: {
        async price(_id: string, _data: typeof stored, { value }: HTMLInputElement) {
          await new Promise((done) => setTimeout(done, 300))
          stored.price = value
          return true
        },
      },
    })
    document.getElementById('view-tools')!.classList.add('active')
    await tools.open('1')
  })
  // The output shows the price last drawn and the input what is typed, so the pair tells whether a
  // drawing has happened.
  const shown = () => Promise.all([page.locator('output').textContent(), page.inputValue('#tools input')])
  await page.fill('#tools input', '2')
  await page.keyboard.press('Enter')
  await expect.poll(shown).toEqual(['2', '2'])
  // The cursor is still there, and what is typed next takes the place of the number.
  await page.keyboard.type('3')
  await page.keyboard.press('Enter')
  await page.keyboard.type('4')
  // Saving and reading take about 300 ms each, so 900 ms covers both.
  await page.waitForTimeout(900)
  // The 3 has been saved by now, but 34 stands in the input, so the total stays at the 2 drawn
  // before.
  expect(await shown()).toEqual(['2', '34'])
  await page.keyboard.press('Enter')
  await expect.poll(shown).toEqual(['34', '34'])
  // Whoever thinks better of it meanwhile has nothing left to save.
  await page.keyboard.type('5')
  await page.keyboard.press('Enter')
  await page.keyboard.type('6')
  await page.waitForTimeout(900)
  // This turns 56 back into 5, the value already saved, so leaving the field lets the drawing
  // through.
  await page.keyboard.press('Backspace')
  await page.locator('#new').focus()
  await expect.poll(shown).toEqual(['5', '5'])
  // The first one is stored, and the list is being read.
  await page.fill('#tools input', '7')
  await page.keyboard.press('Enter')
  // After 400 ms the save is over and the read, which carries 7, has some 200 ms to go. The 8
  // typed now must survive that read and be saved as 78.
  await page.waitForTimeout(400)
  await page.keyboard.type('8')
  await page.keyboard.press('Enter')
  await expect.poll(shown).toEqual(['78', '78'])
})

test('half a date stays as it is typed while its list is read', async () => {
  const page = await workbench(backend, { markup: MARKUP })
  await page.evaluate(async () => {
    const { view } = await load('/src/core/view.ts')
    const { draw, html } = await load('/src/core/html.ts')
    const tools = view({
      id: 'view-tools',
      ofRecord: true,
      read: async () => [],
      draw: () => draw(document.getElementById('tools'), html`<li data-id="1"><input type="date" data-do="due"></li>`),
    })
    document.getElementById('view-tools')!.classList.add('active')
    await tools.open('1')
    Object.assign(window, { tools })
  })
  await page.focus('#tools input')
  // An incomplete date input reports an empty value, so these digits can't be noticed by comparing
  // values.
  await page.keyboard.type('05')
  await page.evaluate(() => (window as any).tools.load())
  // The typing goes on where it stopped: 05 was the month, 04 is the day and 2031 the year. A
  // fresh input would have lost the month.
  await page.keyboard.type('042031')
  expect(await page.inputValue('#tools input')).toBe('2031-05-04')
})

test('a new release waits for what somebody has entered until that is saved', async () => {
  const page = await workbench(backend, { markup: '<form><input id="name"><input id="city"></form>' })
  const waits = () => page.evaluate(async () => (await load('/src/core/half-done.ts')).isHalfDone())
  // The field is left after filling, so the answer rests on what was entered and not on where the
  // cursor is.
  const enter = async (field: string, text: string) => {
    await page.fill(field, text)
    await page.locator(field).blur()
  }
  expect(await waits()).toBe(false)
  await enter('#name', 'Bow')
  expect(await waits()).toBe(true)
  await page.evaluate(async () => {
    const { sending } = await load('/src/core/half-done.ts')
    // `sending` is called while only the name is filled in, and the function it returns is kept to
    // report later that the form is stored.
    Object.assign(window, { stored: sending(document.querySelector('form')!) })
  })
  await enter('#city', 'Calgary')
  await page.evaluate(() => (window as any).stored())
  // Calgary was entered after the sending began, so storing the form settles Bow but not the city.
  expect(await waits()).toBe(true)
  // Emptying the city brings it back to its starting value, and nothing is left to wait for.
  await enter('#city', '')
  expect(await waits()).toBe(false)
})
