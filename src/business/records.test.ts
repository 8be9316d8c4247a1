import { readFileSync } from 'node:fs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { idOf, startBackend, type TestBackend } from '../../tests/backend'
import { loseNextAnswer } from '../../tests/browser'
import { workbench } from '../../tests/workbench'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

test('names typed into documents find or make their customer and their items', async () => {
  const owner = idOf('owner')
  const page = await workbench(backend, { as: 'owner' })
  await backend.sql(`insert into customers (id, owner, name) values ($2, $1, '50% Off_Plumbing')`, [owner, idOf('off')])
  const ids = await page.evaluate(async (business) => {
    await load('/src/business/index.ts')
    const names = ['50% off_plumbing', '50x OffyPlumbing', '5*', '  ']
    const found = []
    for (const name of names) found.push(await window.WF.custIdFor(business, name))
    return found
  }, owner)
  expect(ids[0]).toBe(idOf('off'))
  expect(new Set(ids).size).toBe(4)
  expect(ids[3]).toBeNull()

  await backend.sql(`insert into items (owner, name) values ($1, 'Known valve')`, [owner])
  await page.evaluate(
    (business) =>
      window.WF.registerItems(business, [
        { desc: 'Trap  ', rate: '12.5', gst: false },
        { name: 'TRAP' },
        { description: 'known VALVE' },
        { desc: '' },
        { desc: 'Labour', gst: true, pst: false },
      ]),
    owner,
  )
  const items = await backend.sql(
    `select name, rate::float, tax_mode from items where name in ('Trap', 'TRAP', 'known VALVE', 'Labour') order by name`,
  )
  expect(items).toEqual([
    { name: 'Labour', rate: 0, tax_mode: 'gst_only' },
    { name: 'Trap', rate: 12.5, tax_mode: 'pst_only' },
  ])
})

test('a supervisor’s correction names who made it and why, and keeps the time that was left alone', async () => {
  const shift = idOf('corrected shift')
  await backend.sql(
    `with finished as (insert into jobs (id, employer, name, active) values ($5, $2, 'Finished job', false))
     insert into time_entries (id, employer, worker, clock_in, job_id, flagged_review, task_notes)
     values ($1, $2, $3, $4, $5, true, 'Boiler')`,
    [shift, idOf('owner'), idOf('crew'), '2026-03-05T14:00:42Z', idOf('finished job')],
  )
  const page = await workbench(backend, { as: 'owner', timezoneId: 'America/Edmonton' })
  const edit = () =>
    page.evaluate(
      async ([id, actor]) => {
        await load('/src/business/index.ts')
        const { data } = await window.WF.supa.from('time_entries').select('*').eq('id', id!).single()
        const saved = window.WF._editTimeCard(data, { actorId: actor, actorName: 'Maren Holt' })
        Object.assign(window, { saved })
      },
      [shift, idOf('owner')],
    )
  await edit()
  const message = page.locator('.dlg .msg')
  expect(await page.inputValue('#dlg-in')).toBe('2026-03-05T07:00')
  await page.fill('#dlg-out', '2026-03-05T07:00')
  await page.click('text=Save changes')
  expect(await message.innerText()).toBe('Reason for this change is required.')
  await page.fill('#dlg-reason', 'Forgot to clock out')
  await page.click('text=Save changes')
  expect(await message.innerText()).toBe('Clock-out must be after clock-in.')
  await page.fill('#dlg-out', '2026-03-05T15:30')
  await page.click('text=Save changes')
  await page.locator('.dlg').waitFor({ state: 'detached' })
  await expect
    .poll(async () => (await backend.sql('select * from time_entries where id = $1', [shift]))[0])
    .toMatchObject({
      clock_in: new Date('2026-03-05T14:00:42Z'),
      clock_out: new Date('2026-03-05T22:30:00Z'),
      job_id: idOf('finished job'),
      flagged_review: false,
      edited_by: idOf('owner'),
      task_notes: expect.stringMatching(/^Boiler · ✏️ Adjusted by Maren Holt \(.+\): Forgot to clock out$/),
    })

  await edit()
  await backend.sql('delete from time_entries where id = $1', [shift])
  await page.fill('#dlg-reason', 'Left early')
  await page.click('text=Save changes')
  await message.filter({ hasText: 'right to change' }).waitFor()
  expect(await page.inputValue('#dlg-reason')).toBe('Left early')
  await page.click('text=Cancel')
  expect(await page.evaluate(async () => (await (window as any).saved).error.message)).toContain('right to change')
})

test('a correction of the start keeps the clock-out that came while the card was open', async () => {
  const shift = idOf('running shift')
  await backend.sql(`insert into time_entries (id, employer, worker, clock_in) values ($1, $2, $3, $4)`, [
    shift,
    idOf('owner'),
    idOf('crew'),
    '2026-03-06T15:00:00Z',
  ])
  const page = await workbench(backend, { as: 'owner', timezoneId: 'America/Edmonton' })
  await page.evaluate(async (id) => {
    await load('/src/business/index.ts')
    const { data } = await window.WF.supa.from('time_entries').select('*').eq('id', id).single()
    void window.WF._editTimeCard(data)
  }, shift)
  await page.fill('#dlg-in', '2026-03-06T07:30')
  await page.fill('#dlg-reason', 'Began earlier')
  await backend.sql(`update time_entries set clock_out = '2026-03-06T23:00:10Z', task_notes = 'Done' where id = $1`, [
    shift,
  ])
  await page.click('text=Save changes')
  await expect
    .poll(async () => (await backend.sql('select * from time_entries where id = $1', [shift]))[0])
    .toMatchObject({
      clock_in: new Date('2026-03-06T14:30:00Z'),
      clock_out: new Date('2026-03-06T23:00:10Z'),
      task_notes: expect.stringMatching(/^Done · ✏️ Adjusted/),
    })
})

test.each([
  ['owner', ['Joe Cardinal', 'crew@demo.test']],
  ['lead', ['Joe Cardinal']],
] as const)('whoever has no name yet goes by their address, for those who may read it: %s', async (as, names) => {
  await backend.sql('update private.profiles set full_name = null, business = null where id = $1', [idOf('crew')])
  const page = await workbench(backend, { as })
  const named = page.evaluate(
    async (ids) => {
      const { namesOf } = (await load('/src/business/people/names.ts')) as typeof import('./people/names')
      return [...(await namesOf(ids)).values()].sort()
    },
    [idOf('crew'), idOf('lead')],
  )
  expect(await named).toEqual(names)
})

test('a labour budget that could not be read can’t be overwritten', async () => {
  const job = idOf('budgeted job')
  await backend.sql(
    `insert into jobs (id, employer, name, budget_by_code) values ($1, $2, 'Kitchen', '{"Finishing": 8}')`,
    [job, idOf('owner')],
  )
  const markup = readFileSync('src/business/budgets.html', 'utf8')
  const page = await workbench(backend, { as: 'owner', markup, expectedErrors: /status of 500|ERR_FAILED/ })
  const open = () =>
    page.evaluate(async (id) => {
      await load('/src/business/index.ts')
      await window.WF.openJobBudgets(id, 'Kitchen')
    }, job)
  await page.route('**/rest/v1/jobs*', (route) =>
    route.fulfill({ status: 500, headers: { 'access-control-allow-origin': '*' }, json: { message: 'down' } }),
  )
  await open()
  expect(await page.innerText('#jb-msg')).toContain('down')
  expect(await page.isDisabled('#jb-save')).toBe(true)
  await page.unrouteAll()
  await open()
  expect(await page.inputValue('[data-code="Finishing"]')).toBe('8')
  await page.fill('[data-code="Finishing"]', '0')
  await page.fill('[data-code="Rough-In"]', '2.5')
  await page.fill('[data-code="General"]', '4')
  await page.click('text=Save budgets')
  await page.getByText('Saved ✓ — 6.5 h total').waitFor()
  const [saved] = await backend.sql('select budget_by_code, budget_hours::float from jobs where id = $1', [job])
  expect(saved).toEqual({ budget_by_code: { 'Rough-In': 2.5, General: 4 }, budget_hours: 6.5 })

  // A new project has its hours in one sum, and a business may name codes of its own.
  await backend.sql(`update jobs set budget_hours = 100, budget_by_code = '{"Gas": 10}' where id = $1`, [job])
  await open()
  expect([await page.inputValue('[data-code="Gas"]'), await page.inputValue('[data-code=""]')]).toEqual(['10', '90'])
  await page.fill('[data-code="Rough-In"]', '60')
  await page.click('text=Save budgets')
  await page.getByText('Saved ✓ — 100 h total').waitFor()
  const [divided] = await backend.sql('select budget_by_code, budget_hours::float from jobs where id = $1', [job])
  expect(divided).toEqual({ budget_by_code: { 'Rough-In': 60, Gas: 10 }, budget_hours: 100 })

  // A colleague divides some of the rest, too, and corrects a code, while the dialog is open.
  await open()
  await page.fill('[data-code="Gas"]', '')
  await page.fill('[data-code="General"]', '5')
  await backend.sql(`update jobs set budget_by_code = '{"Rough-In": 50, "Gas": 12, "Finishing": 20}' where id = $1`, [
    job,
  ])
  await page.click('text=Save budgets')
  await page.getByText('Saved ✓ — 100 h total').waitFor()
  const [both] = await backend.sql('select budget_by_code, budget_hours::float from jobs where id = $1', [job])
  expect(both).toEqual({ budget_by_code: { 'Rough-In': 50, Finishing: 20, General: 5 }, budget_hours: 100 })

  // A slip whose answer got lost is put right.
  await open()
  await loseNextAnswer(page, '**/rest/v1/jobs*')
  await page.fill('[data-code="General"]', '15')
  await page.click('text=Save budgets')
  await page.getByText("Couldn't save").waitFor()
  await page.fill('[data-code="General"]', '5')
  await page.click('text=Save budgets')
  await page.getByText('Saved ✓').waitFor()
  const [corrected] = await backend.sql('select budget_by_code, budget_hours::float from jobs where id = $1', [job])
  expect(corrected).toEqual(both)
})
