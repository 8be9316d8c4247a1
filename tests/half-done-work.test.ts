/*
 * Opens a record in each view of WORK, types into one field, changes other columns of the same row
 * straight in the database, and then saves. The row must end up with both the typed text and the
 * foreign changes. One page serves all views in turn, and their order, the rows and the texts are
 * drawn from SEED, so that a failing run can be repeated.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { dice } from '../backend/seed/world'
import { backendForTest } from './backend'
import { choose, openPage } from './browser'

interface Work {
  view: string
  /** The rows of its list, and how one of them is opened. */
  rows: string
  /**
   * A name in lower case is the data-do value of a button in the row, such as edit. One that
   * starts with a capital, such as "Open project", is passed to choose.
   */
  open: string
  /** What somebody types, and the column that it is stored in. */
  field: string
  mine: string
  save: string
  table: string
  /** Columns that others change meanwhile. */
  theirs: string[]
}

/**
 * Shared by the views whose record is edited in a dialog, and spread into their entries as the
 * save selector.
 */
const DIALOG = { save: 'dialog .dlg-ok' }
const WORK: Work[] = [
  {
    view: 'customers',
    rows: '#cu-list tr',
    open: 'edit',
    field: '#cu-phone',
    mine: 'phone',
    save: '#cu-form .btn',
    table: 'customers',
    theirs: ['name', 'notes', 'city'],
  },
  {
    view: 'items',
    rows: '#it-list tr',
    open: 'edit',
    field: '#it-sku',
    mine: 'sku',
    save: '#it-form .btn',
    table: 'items',
    theirs: ['name', 'description'],
  },
  {
    view: 'team-tasks',
    rows: '#wt-list tr',
    open: 'Edit',
    field: '#dlg-description',
    mine: 'description',
    ...DIALOG,
    table: 'worker_tasks',
    theirs: ['title'],
  },
  {
    view: 'equipment',
    rows: '#equip-list li',
    open: 'Edit',
    field: '#dlg-location',
    mine: 'location',
    ...DIALOG,
    table: 'equipment',
    theirs: ['name', 'notes'],
  },
  {
    view: 'team-jobs',
    rows: '#jobs-list tr',
    open: 'Open project',
    field: '#jd-notes',
    mine: 'notes',
    save: '#jd-stage [data-do=save]',
    table: 'private.jobs',
    theirs: ['name', 'address'],
  },
  {
    view: 'team-workers',
    rows: '#workers-list tr',
    open: 'Details',
    field: '#wd-worker_notes',
    mine: 'worker_notes',
    save: '#wd-save',
    table: 'private.profiles',
    theirs: ['job_title', 'address'],
  },
  {
    view: 'expenses',
    rows: '#exp-list tr',
    open: 'Edit',
    field: '#c-exp-note',
    mine: 'note',
    save: '#c-exp-submit',
    table: 'expenses',
    theirs: ['vendor'],
  },
  {
    view: 'recurring',
    rows: '#rec-list tr',
    open: 'Edit',
    field: '#rec-subject',
    mine: 'subject',
    save: '#rec-submit',
    table: 'recurring_invoices',
    theirs: ['category'],
  },
  {
    view: 'warranty',
    rows: '#warr-list li',
    open: 'Edit',
    field: '#dlg-terms',
    mine: 'terms',
    ...DIALOG,
    table: 'warranties',
    theirs: ['item', 'coverage'],
  },
]

/** Every day others: TEST_SEED=20447 plays those of that day again. */
const SEED = Number(process.env.TEST_SEED ?? Math.floor(Date.now() / 86_400_000))

test('what somebody has begun outlasts what others change, and is saved over none of it', async () => {
  // All chance in the test comes from this one source, in a fixed order. An additional draw
  // anywhere changes what a given seed plays from there on.
  const random = dice(SEED)
  const upTo = (most: number) => Math.floor(random() * most)
  const backend = await backendForTest()
  const page = await openPage(backend, 'dashboard.html', { as: 'owner' })
  // The page's own script sets this function, so calling it earlier would fail.
  await page.waitForFunction(() => window.__showView)

  // toSorted shuffles a copy and leaves WORK in its order.
  for (const work of WORK.toSorted(() => random() - 0.5)) {
    const { view, rows, open, field, mine, save, table, theirs } = work
    await page.evaluate((id) => window.__showView!(id), `view-${view}`)
    const listed = page.locator(`${rows}[data-id]`)
    await listed.first().waitFor()
    // Picks among the first five rows at most. The id is read right away, because the list may be
    // in another order later, while a locator by id stays with the same record.
    const id = (await listed.nth(upTo(Math.min(5, await listed.count()))).getAttribute('data-id'))!
    const record = page.locator(`${rows}[data-id="${id}"]`)
    if (/^[a-z]/.test(open)) await record.locator(`[data-do=${open}]`).first().click()
    else await choose(record, open)
    const typed = `Typed ${upTo(1000)}`
    await page.locator(field).fill(typed)
    // About half the time the field keeps the focus, as the typed text must survive a refresh both
    // ways.
    if (upTo(2)) await page.locator(field).blur()

    const said = `Theirs ${upTo(1000)}`
    // For customers this gives "name = $1, notes = $1, city = $1", so all of these columns receive
    // the same text and the id is $2.
    const change = theirs.map((column) => `${column} = $1`).join(', ')
    await backend.sql(`update ${table} set ${change} where id = $2`, [said, id])
    // One more like it moves the list, unless there can be only one.
    const copy = `jsonb_populate_record(own, to_jsonb(own) || jsonb_build_object('id', gen_random_uuid()))`
    await backend.sql(`insert into ${table} select (${copy}).* from ${table} own where id = $1`, [id]).catch(() => {})
    await hear(page)
    // Checked before saving, so that a refresh that overwrites the field is told apart from a save
    // that loses the text.
    expect(await page.locator(field).inputValue(), `${view}: what was typed`).toBe(typed)
    await page.locator(save).click()
    const stored = () => backend.sql(`select ${[mine, ...theirs].join(', ')} from ${table} where id = $1`, [id])
    // Saving goes on after the click, hence the poll. A form that sent back every column as it was
    // when opened would put old values where said is expected.
    await expect
      .poll(stored, { message: view, timeout: 15_000 })
      .toEqual([{ [mine]: typed, ...Object.fromEntries(theirs.map((column) => [column, said])) }])
  }
})

/** Lets the page read again what it shows. */
async function hear(page: Page): Promise<void> {
  // Coming back online is the page's cue to load again. The fixed wait follows because the field
  // should look unchanged, which leaves nothing on the page to wait for.
  await page.evaluate(() => void window.dispatchEvent(new Event('online')))
  await page.waitForTimeout(1200)
}
