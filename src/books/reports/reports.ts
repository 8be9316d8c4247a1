import { settingsOf } from '../../business/settings'
import { supa } from '../../core/client'
import { fmtDate, today10 } from '../../core/format'
import { downloadCSV } from '../../core/lists/csv'
import { publish } from '../../core/namespace'
import { $ } from '../../core/page'
import { toast } from '../../core/toast'
import { type View, view } from '../../core/view'
import { reportCells } from './file'
import type { Report } from './report'
import { drawTables } from './tables'

declare module '../../core/namespace' {
  interface Namespace {
    initReports?: typeof initReports
  }
}

/** How long a browser may take to have the page ready for the printer. */
const PRINTING = 400

/** The last report that was read whole. It can still be handed out when a later one fails. */
let latest: Report | null = null

/** The reports of a period, or nothing when they can't be read: figures of another period would be taken for them. */
const reports: View<Report | null> = view<Report | null>({
  id: 'view-reports',
  read,
  draw(report) {
    latest = report ?? latest
    drawTables(report, settingsOf(reports.business))
    $('rep-period')!.textContent = report && periodOf(report)
  },
  wire(element) {
    const now = today10()
    day('from').value ||= `${now.slice(0, 4)}-01-01`
    day('to').value ||= now
    element.querySelector('#rep-tabs')!.addEventListener('click', ({ target }) => {
      const tab = (target as Element).closest<HTMLElement>('.rep-tab')
      if (tab) choose(tab.dataset.report!)
    })
    choose('pnl')
    // Whoever changes a day again doesn't wait for the figures of the one before.
    for (const end of ['from', 'to'] as const) day(end).addEventListener('change', reports.load)
  },
  respond: {
    run: () => reports.load(),
    print,
    export: handOut,
  },
})

const initReports = ({ id }: { id: string }) => reports.open(id)

const day = (end: 'from' | 'to') => $<HTMLInputElement>(`rep-${end}`)!
const sections = () => [...document.querySelectorAll<HTMLElement>('.rep-section')]

async function read(business: string): Promise<Report | null> {
  const [from, to] = [day('from').value, day('to').value]
  const period = { p_from: from || null, p_to: to || null, p_today: today10() }
  const { data, error } = await supa.rpc('business_report', { p_owner: business, ...period })
  if (error) console.warn('The reports could not be read', error)
  return error ? null : { from, to, ...data }
}

function periodOf({ from, to }: Report): string {
  if (!from && !to) return 'All dates'
  if (!from) return `Until ${fmtDate(to)}`
  return to ? `${fmtDate(from)} – ${fmtDate(to)}` : `Since ${fmtDate(from)}`
}

function choose(key: string): void {
  for (const tab of document.querySelectorAll<HTMLElement>('.rep-tab')) {
    tab.setAttribute('aria-selected', String(tab.dataset.report === key))
  }
  for (const section of sections()) section.hidden = section.id !== `rep-of-${key}`
}

/** Prints all reports, whichever is shown. */
function print(): void {
  const hidden = sections().filter((section) => section.hidden)
  for (const section of hidden) section.hidden = false
  window.print()
  setTimeout(() => {
    for (const section of hidden) section.hidden = true
  }, PRINTING)
}

function handOut(): void {
  if (!latest) return void toast('Run the report first.')
  const { from, to } = latest
  downloadCSV(
    `wrenfold-reports-${from || 'start'}_${to || 'today'}.csv`,
    reportCells(latest, settingsOf(reports.business)),
  )
}

publish({ initReports })
