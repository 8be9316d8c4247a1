/*
 * Runs the two pure functions of the destination module through tables of cases, with no browser
 * or backend. The first table settles which console fits a visitor, the second which page follows
 * once that console is known and an address or a view was asked for.
 */
import { expect, test } from 'vitest'
import { type Console, consoleFor, goesOnTo, type Visitor } from './destination'

/**
 * The agent flag counts only together with isAgency: an owner with both flags still gets
 * 'affiliate'.
 */
const affiliate = { is_affiliate: true, is_affiliate_agent: false }
const affiliateAgent = { is_affiliate: true, is_affiliate_agent: true }

// The rows guard the order of the checks in consoleFor. A 'worker' with an affiliate standing is
// answered before the standing is looked at.
test.each<[string, Visitor, string]>([
  ['a super-admin on a new device', { role: 'super_admin' }, 'admin'],
  ['a super-admin who used the super-admin console last', { role: 'super_admin', lastConsole: 'boss' }, 'boss'],
  ['a super-admin who used the admin console last', { role: 'super_admin', lastConsole: 'admin' }, 'admin'],
  ['an admin, whatever was used last here', { role: 'admin', lastConsole: 'boss' }, 'admin'],
  ['a support admin', { role: 'worker_admin' }, 'admin'],
  ['a crew member who also refers businesses', { role: 'worker', standing: affiliate }, 'worker'],
  ['an agent', { role: 'client', isAgency: true, standing: affiliate }, 'agency'],
  ['an agent whose standing is unknown', { role: 'client', isAgency: true }, 'agency'],
  ['an affiliate agent', { role: 'client', isAgency: true, standing: affiliateAgent }, 'affiliateagent'],
  ['an owner who is an affiliate', { role: 'client', standing: affiliateAgent }, 'affiliate'],
  ['an owner', { role: 'client', standing: { is_affiliate: false } }, 'dashboard'],
  ['office staff', { role: 'staff' }, 'dashboard'],
  ['somebody whose profile could not be read', {}, 'dashboard'],
])('%s', (_who, visitor, page) => expect(consoleFor(visitor)).toBe(page))

// A bare dashboard.html doesn't count as a wish, because the pattern wants ? or # after it. With
// no address, 'view-invoices' turns 'agency' into dashboard.html; the view itself isn't part of
// the answer.
test.each<[home: Console, address: string | null, view: string | null, next: string]>([
  ['dashboard', 'dashboard.html#view-invoices', null, 'dashboard.html#view-invoices'],
  ['affiliate', 'dashboard.html?goto=view-invoices', null, 'dashboard.html?goto=view-invoices'],
  ['agency', 'dashboard.html?as=b7#view-settings', null, 'dashboard.html?as=b7#view-settings'],
  ['agency', null, 'view-invoices', 'dashboard.html'],
  ['boss', 'admin.html#view-support', null, 'admin.html#view-support'],
  // Nothing was asked for.
  ['affiliate', 'dashboard.html', null, 'affiliate.html'],
  // Somebody else's.
  ['worker', 'dashboard.html#view-invoices', 'view-tasks', 'worker.html'],
  ['dashboard', 'worker.html?goto=view-tasks', null, 'dashboard.html'],
])('whose console is %s, sent to sign in by %s, or to see %s, goes on to %s', (home, address, view, next) =>
  expect(goesOnTo(home, address, view)).toBe(next),
)
