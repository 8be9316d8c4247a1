/*
 * Loads, draws and prints the safety page of a business. initSafetyHub opens the view, which reads
 * everything through readHub and hands the result to its draw step; the buttons and the printout
 * work on that same result. A source of incidents that can't be read doesn't stop the page: it
 * comes back as null and sets incomplete, and the number of open incidents and the exposures then
 * show a dash. After an incident was answered the whole view is loaded again.
 */
import { supa } from '../../core/client'
import { fixed, today10 } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { publish, WF } from '../../core/namespace'
import { $ } from '../../core/page'
import { pageAll } from '../../core/reading'
import { toast } from '../../core/toast'
import { view } from '../../core/view'
import { run } from '../../shell/areas'
import { answerIncident } from '../incidents/answer'
import { offerChoices, wireIncidentForm } from '../incidents/form'
import { type Entry, openOf, rateOf, registerOf, streakOf } from '../incidents/register'
import { drawRegister, openIncidentPhoto } from '../incidents/rows'
import { answerPress } from '../press'
import { type Assessed, type Briefed, type Compliance, complianceOf, expiredOf } from './compliance'
import { type Firm, midnight } from './firm'
import { readFirm, withJobs } from './reading'
import { wireTabs } from './tabs'

declare module '../../core/namespace' {
  interface Namespace {
    initSafetyHub?: typeof initSafetyHub
  }
}

interface Hub {
  firm: Firm
  compliance: Compliance
  entries: Entry[]
  /** Whether something that happened may be missing. */
  incomplete: boolean
  /**
   * Null when shifts, site logs or the hours worked could not be read, as opposed to 0, which is a
   * real rate.
   */
  rate: number | null
}

/** The safety indicators of a business and everything that happened. */
const hub = view<Hub>({
  id: 'view-team-safety',
  unread: 'The safety records could not be loaded.',
  read: readHub,
  draw(data) {
    drawFigures(data)
    // With a source missing, an empty register could pass for a clean sheet, so the streak is left
    // out.
    draw($('safety-streak'), data.incomplete ? html`` : streakMarkup(data.entries))
    drawRegister(data.entries, data.incomplete)
    offerChoices(hub.business).catch(console.warn)
  },
  blank: () => $('incident-list')?.replaceChildren(),
  respond: {
    answer: async (id, { entries }) => {
      // Entries without an incident of their own are never matched, so a press on one does
      // nothing.
      const incident = entries.find((entry) => entry.incident?.id === id)?.incident
      if (incident && (await answerIncident(incident))) await hub.load()
    },
    photo: (id, { entries }) => openIncidentPhoto(entries, id),
  },
  wire() {
    wireTabs()
    wireIncidentForm(hub)
    answerPress('inc-print', print)
  },
})

async function initSafetyHub(business?: string | null): Promise<void> {
  if (business) await hub.open(business)
}

async function readHub(business: string): Promise<Hub> {
  // The rule of isOfToday put to the database: dated today or filed since midnight. The two have
  // to stay in step, because complianceOf can only choose among the rows that arrive here.
  const ofToday = (day: 'assessment_date' | 'topic_date') =>
    `${day}.eq.${today10()},created_at.gte.${midnight().toISOString()}`
  const newest = { ascending: false }
  // If the firm, the assessments or the talks can't be read, the whole load fails; shifts, logs
  // and incidents go through whole and become null instead. Ordering by id last keeps rows with
  // equal dates in their place from one page to the next.
  const [firm, assessments, talks, shifts, logs, incidents, hours] = await Promise.all([
    readFirm(business),
    pageAll<Assessed>((from, to) =>
      supa
        .from('flha')
        .select('job_id, assessment_date, created_at')
        .eq('employer', business)
        .or(ofToday('assessment_date'))
        .order('id')
        .range(from, to),
    ),
    pageAll<Briefed>((from, to) =>
      supa
        .from('safety_items')
        .select('job_id, topic_date, created_at, active')
        .eq('employer', business)
        .or(ofToday('topic_date'))
        .order('id')
        .range(from, to),
    ),
    whole((from, to) =>
      supa
        .from('time_entries')
        .select('id, worker, job_id, clock_in, clock_out, task_notes, flagged_review')
        .eq('employer', business)
        .eq('injured', true)
        .order('clock_in', newest)
        .order('id')
        .range(from, to),
    ),
    whole((from, to) =>
      supa
        .from('site_logs')
        .select('id, job_id, log_date, incident_detail')
        .eq('employer', business)
        .eq('safety_incident', true)
        .order('log_date', newest)
        .order('id')
        .range(from, to),
    ),
    whole((from, to) =>
      supa
        .from('incidents')
        .select('*')
        .eq('employer', business)
        .order('occurred_at', newest)
        .order('id')
        .range(from, to),
    ),
    supa.rpc('hours_worked', { p_employer: business, p_since: midnight(365).toISOString() }),
  ])
  // The empty lists serve the register only. The nulls themselves still decide about incomplete
  // and rate below.
  const known = { shifts: shifts ?? [], logs: logs ?? [], incidents: incidents ?? [] }
  const entries = registerOf(known, await withJobs(firm, Object.values(known).flat()))
  return {
    firm,
    compliance: complianceOf(firm, assessments, talks),
    entries,
    incomplete: !shifts || !logs || !incidents,
    rate: shifts && logs && !hours.error ? rateOf(entries, hours.data ?? 0) : null,
  }
}

/** Null when it can't be read: the other sources still show what happened. */
function whole<Row>(make: Parameters<typeof pageAll<Row>>[0]): Promise<Row[] | null> {
  // Caught for each source by itself, because a single rejection would make Promise.all give up
  // the other six results.
  return pageAll(make).catch((error) => {
    console.warn(error)
    return null
  })
}

function drawFigures({ firm, compliance, entries, incomplete, rate }: Hub): void {
  const { flhaPct, talkPct, missing } = compliance
  // What isn't known stays null, for a number that is too low would reassure. Otherwise the
  // exposures are a sum: 2 open incidents, 1 expired certificate and 1 job without papers make 4.
  const open = incomplete ? null : openOf(entries)
  const exposures = open === null ? null : open + expiredOf(firm) + missing
  const percent = (share: number | null) => (share === null ? '—' : `${share}%`)
  // The third value marks a tile as good. A null share counts as 0 there, so a day on which nobody
  // has clocked in on a job shows a dash and isn't good.
  const figures: [label: string, value: string | number, good: boolean][] = [
    ['FLHA compliance today', percent(flhaPct), (flhaPct ?? 0) >= 100],
    ['Toolbox talk today', percent(talkPct), (talkPct ?? 0) >= 100],
    ['Active exposures', exposures ?? '—', exposures === 0],
    ['Open incidents (30d)', open ?? '—', open === 0],
    ['TRIR (12-mo est.)', rate === null ? '—' : fixed(rate, 2), rate !== null && rate < 3],
  ]
  const cards = $('safety-kpis')!
  cards.ariaBusy = null
  draw(
    cards,
    html`${figures.map(([label, value, good]) => html`<div class="tile${good && ' good'}"><span>${label}</span><b>${value}</b></div>`)}`,
  )
  // Has to follow the draw, so that it meets the new tiles. It is skipped where nothing has
  // published it.
  WF._applyTerminology?.(cards.parentElement!)
}

function streakMarkup(entries: Entry[]): Markup {
  // No streak means that no recordable incident was found. From 30 days on the message changes
  // from warn to ok, and a single day is written without the s.
  const streak = streakOf(entries)
  if (!streak) return html`<p class="msg ok">✓ No recordable incidents on record — clean sheet.</p>`
  const { days, trades } = streak
  return html`<p class="msg ${days >= 30 ? 'ok' : 'warn'}"><b><span class="pic">🏆 </span>${days} day${days !== 1 && 's'} since last recordable incident</b>${
    trades.size > 0 && html` By division: ${[...trades].map(([trade, since]) => `${trade}: ${since}d`).join(' · ')}`
  }</p>`
}

async function print(): Promise<void> {
  const { data, business } = hub
  // Before the first load there is nothing to print, and the press has no effect.
  if (!data) return
  // The paper goes to inspectors, who take it for the whole truth.
  if (data.incomplete) return toast('Some incidents could not be loaded. Try again before you print the register.')
  const { entries, compliance, rate } = data
  // Of an entry's incident only severity and status go along; the record itself is taken out.
  await run(
    '_printIncidentRegisterDoc',
    {
      incidents: entries.map(({ incident, ...entry }) => ({
        ...entry,
        severity: incident?.severity,
        status: incident?.status,
      })),
      flhaPct: compliance.flhaPct,
      talkPct: compliance.talkPct,
      openInc: openOf(entries),
      trir: rate,
      daysSince: streakOf(entries)?.days ?? null,
    },
    business,
  )
}

publish({ initSafetyHub })
