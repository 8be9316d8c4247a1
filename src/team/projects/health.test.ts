/*
 * Pins the limits of `jobHealth`, with cases just on and just beside most of them. Each row
 * changes a few signals or project fields on top of a quiet default, then compares the score and
 * the reasons, including their order.
 */
import { expect, test } from 'vitest'
import { jobHealth } from './health'
import type { Signals } from './signals'

/**
 * Passed in as the present moment, so that the ages in days don't depend on when the tests run.
 */
const now = new Date('2026-03-10T15:00:00Z')
const daysAgo = (days: number) => new Date(now.getTime() - days * 86_400_000).toISOString()

/**
 * No signal is set here, so a row names only what it is about. Spreading replaces a whole map and
 * doesn't merge its entries.
 */
const quiet: Signals = {
  jobLabor: new Map(),
  clockedTodayJobs: new Set(),
  loggedTodayJobs: new Set(),
  flhaTodayJobs: new Set(),
  safetyTodayJobs: new Set(),
  safetyCompanyToday: false,
  openPunchByJob: new Map(),
  permRiskByJob: new Map(),
  stalledByJob: new Map(),
  woByJob: new Map(),
  moByJob: new Map(),
  taskByJob: new Map(),
  billedByJob: new Map(),
  crewByJob: new Map(),
}
/**
 * `rev` can stay 0, as the health of a project rests on cost and hours alone.
 */
const labour = (cost: number, h = 0) => ({ jobLabor: new Map([['p', { cost, rev: 0, h }]]) })
/**
 * `days` may be a fraction: 7.9 days count as 7, which is still within the limit, while 8 are
 * beyond it.
 */
const orders = (days: number, n = 1, lines = 1) => ({ woByJob: new Map([['p', { n, lines, oldest: daysAgo(days) }]]) })
const materials = (days: number, n = 1) => ({ moByJob: new Map([['p', { n, oldest: daysAgo(days) }]]) })
const tasks = (overdue: number, crit: number) => ({ taskByJob: new Map([['p', { overdue, crit }]]) })
const onSite = { clockedTodayJobs: new Set(['p']) }

// The columns are the title, the signals, the project fields, the score and the reasons. Labour is
// measured against a contract of 1000: 1000.01 is over budget, exactly 1000 isn't. At 850 the
// margin is exactly 15%, which isn't thin yet, so only the progress decides: 84% done is red, 85%
// is fine. The hours add up to 63 of 70 in floating point, which must count as 90% in spite of
// rounding.
test.each<[string, Partial<Signals>, object, number, string[]]>([
  ['nothing to say', {}, {}, 0, []],
  ['stalled change orders', { stalledByJob: new Map([['p', 3]]) }, {}, 2, ['3 stalled CO']],
  ['an expired permit', { permRiskByJob: new Map([['p', 2]]) }, {}, 2, ['permit expired']],
  ['a permit about to expire', { permRiskByJob: new Map([['p', 1]]) }, {}, 1, ['permit ≤30d']],
  ['labour above the contract', labour(1000.01), { progress: 100 }, 2, ['over budget']],
  ['labour that equals the contract', labour(1000), { progress: 84 }, 2, ['💸 labor 100% of contract at 84% done']],
  ['the same when nearly done', labour(1000), { progress: 85 }, 1, ['thin margin (0%)']],
  ['labour at its limit', labour(850), { progress: 84 }, 2, ['💸 labor 85% of contract at 84% done']],
  ['labour at its limit when nearly done', labour(850), { progress: 85 }, 0, []],
  ['labour below its limit', labour(849.99), { progress: 0 }, 0, []],
  ['90 % of labour at 85 % done', labour(900), { progress: 85 }, 1, ['thin margin (10%)']],
  ['no contract, however much labour', labour(9000), { contract_value: 0 }, 0, []],
  [
    'hours at exactly 90 %',
    labour(0, 0.1 + 0.2 + 62.7),
    { budget_hours: 70, progress: 89 },
    2,
    ['⏱ 90% of budget hrs at 89% done'],
  ],
  ['the same when as much is done', labour(0, 63), { budget_hours: 70, progress: 90 }, 0, []],
  ['hours without a budget', labour(0, 500), { budget_hours: null }, 0, []],
  ['a day on site without papers', onSite, {}, 1, ['missing log', 'no FLHA today', 'no toolbox talk']],
  [
    'a talk for the whole company',
    { ...onSite, safetyCompanyToday: true, loggedTodayJobs: new Set(['p']) },
    {},
    1,
    ['no FLHA today'],
  ],
  ['the papers of an archived project', onSite, { active: false }, 0, []],
  ['punch items', { openPunchByJob: new Map([['p', 2]]) }, {}, 1, ['2 punch open']],
  ['a work order of seven days', orders(7.9, 1, 3), {}, 1, ['📦 1 work order / 3 lines pending']],
  ['a work order of eight days', orders(8, 2), {}, 2, ['📦 stale work order (8d)']],
  ['a material request of three days', materials(3.9, 2), {}, 1, ['🛒 2 material requests pending']],
  ['a material request of four days', materials(4), {}, 2, ['🛒 stale materials (4d)']],
  ['an overdue task beside a critical one', tasks(1, 1), {}, 2, ['⏰ 1 task overdue']],
  ['critical tasks', tasks(0, 2), {}, 1, ['🔧 2 critical tasks open']],
  [
    'an amber reason after a red one',
    { stalledByJob: new Map([['p', 1]]), openPunchByJob: new Map([['p', 1]]), ...tasks(0, 1) },
    {},
    2,
    ['1 stalled CO', '1 punch open', '🔧 1 critical task open'],
  ],
])('%s', (_what, signals, project, score, reasons) => {
  // The fields of the row come last and so override these defaults.
  const rated = { id: 'p', active: true, progress: 0, contract_value: 1000, budget_hours: null, ...project }
  expect(jobHealth(rated, { ...quiet, ...signals }, now)).toEqual({ score, reasons })
})
