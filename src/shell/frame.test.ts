/*
 * Drives the console's frame in a real browser against a test backend that all tests here share:
 * views, menu groups, icons, palette, "New" menu, phone bar and accent. Each test opens a page of
 * its own through openConsole, as office or crew, then acts by role and name as a person would. It
 * checks the result in the active view, the address and the device's memory. What has to be there
 * before the menu is set up, such as stored groups or loaders, goes into the before option.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { expectAccessible } from '../../tests/accessibility'
import { startBackend, type TestBackend } from '../../tests/backend'
import { goTo, PHONE } from '../../tests/browser'
import { openConsole } from '../../tests/fixtures/console'

let backend: TestBackend
// void makes the hook resolve to nothing: vitest would take a function returned from beforeAll for
// a clean-up.
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

/**
 * Exactly one view may match. getAttribute on a locator that finds two elements fails, so each use
 * also checks that the last view was put away.
 */
const shown = '.view.active'

test('an address with a record opens its view and stays whole', async () => {
  const page = await openConsole(backend, 'office', {
    fragment: '#view-invoices/INV-1',
    // One group is stored against what its view asks for, the other is stored open though the
    // first view isn't in it.
    before: () => {
      localStorage.setItem('navgrp:Get paid', 'closed')
      localStorage.setItem('navgrp:Win work', 'open')
    },
  })
  expect(await page.locator(shown).getAttribute('id')).toBe('view-invoices')
  // The first view is shown with fromHash set, so nameInAddress is skipped. Otherwise the address
  // would shrink to "#view-invoices" and the record would be lost.
  expect(new URL(page.url()).hash).toBe('#view-invoices/INV-1')
  expect(await page.getByRole('link', { name: 'Customers' }).isVisible()).toBe(true)
  // Closed by the person, closed after loading, though the view lies in it; showing a view in it opens it.
  const payments = page.getByRole('link', { name: 'Payments received' })
  expect(await payments.isVisible()).toBe(false)
  await page.evaluate(() => window.__showView?.('view-payments'))
  expect(await payments.isVisible()).toBe(true)
  // Opening a group for its view changes the class and aria-expanded alone. Only a click on the
  // head is stored, so the person's choice outlasts this.
  expect(await page.evaluate(() => localStorage.getItem('navgrp:Get paid'))).toBe('closed')
})

test('views change by menu, by call and by address, without steps back in the history', async () => {
  const page = await openConsole(backend, 'office', {
    before: () => {
      // Notes every run of a loader in order. "All projects" is opened twice below, yet its view
      // may stand in the list once.
      const ran: string[] = ((window as any).ran = [])
      for (const id of ['view-team-jobs', 'view-estimates']) window.WF.lazyView(id, () => void ran.push(id))
    },
  })
  const steps = await page.evaluate(() => history.length)
  await page.getByRole('link', { name: 'All projects' }).click()
  // Both links name the same view, and showView marks each link whose view is the current one.
  expect(await page.locator('a.active').allTextContents()).toEqual(['New project', 'All projects'])
  // A second set-up has to stop at the links already wired, or every click would be handled twice.
  await page.evaluate(() => window.__setupMenu?.())
  await goTo(page, 'Estimates')
  await page.getByRole('link', { name: 'All projects' }).click()
  // The length stays the same because replaceState rewrites the current entry, where assigning the
  // hash would add one for every view.
  expect(await page.evaluate(() => [history.length, (window as any).ran])).toEqual([
    steps,
    ['view-team-jobs', 'view-estimates'],
  ])
  expect(new URL(page.url()).hash).toBe('#view-team-jobs')

  // An unknown view falls back to that of the first link, and the address then names the view
  // really shown.
  await page.evaluate(() => window.__showView?.('view-nowhere'))
  expect(new URL(page.url()).hash).toBe('#view-overview')
  // The part after "/" is cut off before the view is looked up. hashchange comes later than the
  // assignment, hence the wait.
  await page.evaluate(() => void (location.hash = '#view-customers/7'))
  await page.locator('#view-customers.active').waitFor()
  // A fragment that names no view, like a plain anchor, leaves the current one standing instead of
  // falling back to the first.
  await page.evaluate(() => void (location.hash = '#company'))
  expect(await page.locator(shown).getAttribute('id')).toBe('view-customers')
})

test('the menu, its groups and its icons work with the keyboard and are sound', async () => {
  const page = await openConsole(backend, 'office')
  await expectAccessible(page)
  const group = page.getByRole('button', { name: 'Win work' })
  // Nothing is stored on this fresh page and the first view lies elsewhere, so the group keeps the
  // collapsed state of its markup.
  expect(await group.getAttribute('aria-expanded')).toBe('false')
  expect(await page.getByRole('link', { name: 'Customers' }).isVisible()).toBe(false)
  await group.press('Enter')
  expect(await group.getAttribute('aria-expanded')).toBe('true')
  await page.getByRole('link', { name: 'Customers' }).press('Enter')
  expect(await page.locator(shown).getAttribute('id')).toBe('view-customers')
  // Counts the places for icons that were left without a drawing.
  expect(await page.locator('.side-menu .ic:not(:has(svg))').count()).toBe(0)
})

test('a placeholder is drawn whenever it appears, and names a button that has nothing else', async () => {
  const page = await openConsole(backend, 'office', { fragment: '#view-invoices' })
  expect(await page.getByRole('button', { name: 'Delete' }).locator('svg').count()).toBe(1)
  await page.evaluate(() => {
    // The first button has only its icon and must get a name from it. The second has words, which
    // a label would override.
    const close =
      '<button id="late"><i data-ic=close></i></button><button id="said"><i data-ic=trash></i>Remove</button>'
    document.querySelector('#view-invoices')?.insertAdjacentHTML('beforeend', close)
  })
  await page.getByRole('button', { name: 'Close' }).locator('svg').waitFor()
  expect(await page.locator('#said').getAttribute('aria-label')).toBeNull()
})

test('the palette finds what the menu offers, by name and by group', async () => {
  const page = await openConsole(backend, 'office')
  const options = page.getByRole('option')
  await page.keyboard.press('Control+k')
  await expectAccessible(page)
  // Each option reads as its name followed by its group, if it has one, in the order of the menu.
  expect(await options.allTextContents()).toEqual([
    'Today',
    'Overview',
    'Estimates Win work',
    'Customers Win work',
    'New project Plan',
    'All projects Plan',
    'Invoices Get paid',
    'Payments received Get paid',
    'Settings',
  ])
  // Matches the group alone, in any case: neither "Invoices" nor "Payments received" contains
  // these words.
  await page.keyboard.type('get PAID')
  expect(await options.count()).toBe(2)
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  expect(await page.locator(shown).getAttribute('id')).toBe('view-payments')

  await page.getByRole('button', { name: 'Search…' }).click()
  await page.keyboard.type('zebra')
  await page.getByText('No matching pages').waitFor()
  // With no hit, Enter must leave the palette open. Had it closed, the next Control+K would open
  // it again and a dialog would be counted.
  await page.keyboard.press('Enter')
  await page.keyboard.press('Control+k')
  expect(await page.getByRole('dialog').count()).toBe(0)
})

test('"New" offers what the person can reach and opens its form', async () => {
  const page = await openConsole(backend, 'office', {
    // Stands for a form's button that toggles, so a second click on it would close the form again.
    before: () =>
      document.getElementById('new-invoice')?.addEventListener('click', (e: any) => e.target.classList.toggle('open')),
  })
  const button = page.getByRole('button', { name: 'New', exact: true })
  await button.focus()
  await page.keyboard.press('ArrowDown')
  await expectAccessible(page)
  expect(await page.getByRole('menuitem').allTextContents()).toEqual(['Invoice', 'Estimate', 'Customer'])
  await page.keyboard.press('Escape')
  expect(await button.evaluate((element) => element === document.activeElement)).toBe(true)
  // The second round finds the form already open, and choosing "Invoice" must not toggle it shut.
  for (const _twice of [1, 2]) {
    await button.click()
    await page.getByRole('menuitem', { name: 'Invoice' }).click()
    // Gives a click that comes late the time to do its harm before the class is read.
    await page.waitForTimeout(150)
    expect(await page.locator('#new-invoice').getAttribute('class')).toContain('open')
  }
  expect(await page.getByRole('menu').count()).toBe(0)
})

test('on a phone the bar below and the drawer lead everywhere', async () => {
  const page = await openConsole(backend, 'crew', PHONE)
  await expectAccessible(page)
  const bar = page.getByRole('navigation', { name: 'Primary' })
  expect(await bar.getByRole('button').allTextContents()).toEqual([
    'Time clock',
    'My pay',
    'My tasks',
    'My visits',
    '☰ Menu',
  ])
  await bar.getByRole('button', { name: 'My pay' }).tap()
  expect(await bar.locator('.active').textContent()).toBe('My pay')
  expect(new URL(page.url()).hash).toBe('#view-pay')

  const entry = page.getByRole('link', { name: 'My timesheet' })
  await bar.getByRole('button', { name: 'Menu' }).tap()
  await entry.waitFor()
  await expectAccessible(page)
  // The bar's button opened the drawer and the one in the banner closes it: both work on the same
  // state.
  await page.getByRole('banner').getByRole('button', { name: 'Menu' }).tap()
  await entry.waitFor({ state: 'hidden' })
  await bar.getByRole('button', { name: 'Menu' }).press('Enter')
  // From the bar's button, Tab has to land on the drawer's first link, which Enter then follows.
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await page.locator('#view-today.active').waitFor()
  // No button of the bar stands for this view, so the mark on "My pay" has to go without moving to
  // another.
  expect(await bar.locator('.active').count()).toBe(0)
})

test('the accent is kept on the device until something else than a colour comes', async () => {
  const page = await openConsole(backend, 'office')
  const accent = () => page.evaluate(() => document.documentElement.style.getPropertyValue('--accent'))
  // The spaces around the colour are deliberate: it is expected back trimmed after the reload,
  // when only the device's memory can supply it.
  await page.evaluate(() => window.WF.setAccent?.(' #C0392B '))
  await page.reload()
  await page.evaluate(() => load('/src/shell/app-shell.ts'))
  expect(await accent()).toBe('#C0392B')
  // A colour's name isn't accepted as an accent. It clears both the style and the stored value, so
  // the next page starts without one too.
  await page.evaluate(() => window.WF.setAccent?.('red', false))
  expect([await accent(), await page.evaluate(() => localStorage.getItem('wf_accent'))]).toEqual(['', null])
})
