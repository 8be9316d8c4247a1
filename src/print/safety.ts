import { assessmentName, hazardName } from '../business/hazards'
import { mapAddress } from '../core/device/position'
import { fixed, fmtDate } from '../core/format'
import { html, type Markup, ownWord } from '../core/html'
import { letterhead } from './letterhead'
import { printDocument } from './record'
import {
  dated,
  factTable,
  readable,
  recordHead,
  recordTable,
  type SeenOf,
  signatureLines,
  written,
} from './record-parts'

// What an inspector asks for: who knew of which hazards, who was told, and what happened.

type SignOff = Pick<SeenOf<'safety_ack'>, 'worker' | 'signed_at' | 'signature' | 'ppe_confirmed'>
/** What people are called, by their ids. */
type Names = ReadonlyMap<string, string> | Record<string, string>

/** Each by itself, for those who read them in another language. */
const listed = (names: string[]) => html`${names.map((name, at) => html`${at > 0 && ', '}<span>${name}</span>`)}`

/**
 * Just the exact value 'submitted' counts as handed in. Another status, null or undefined reads as
 * still collecting signatures.
 */
const stateOf = (status: string | null | undefined) =>
  ownWord(status === 'submitted' ? '✓ Submitted to office' : '⏳ Collecting signatures')

/** `site_label` names the place, also where that is a project. */
export async function printAssessment(
  assessment: SeenOf<'flha'>,
  signOffs: SignOff[] | null = [],
  people: Names = {},
  business?: string,
): Promise<void> {
  const { name, header } = await letterhead(business)
  const { site_label, gps_lat: lat, gps_lng: lng, created_by } = assessment
  const day = fmtDate(assessment.assessment_date || assessment.created_at)
  const names = namesIn(people)
  const place = `${lat}, ${lng}`
  // An assessment without risks becomes an empty list here, and the table below then says that no
  // major hazards were flagged instead of leaving the row out.
  const hazards = (assessment.risks ?? []).map(hazardName)
  const facts = factTable([
    ['Project / date', [site_label, day].filter(Boolean).join(' · ')],
    ['Prepared by', names.get(created_by ?? '') ?? ownWord('Foreman')],
    ['Status', stateOf(assessment.status)],
    ['Hazards identified', hazards.length ? listed(hazards) : ownWord('No major hazards flagged')],
    ['Control measures', written(assessment.control_measures)],
    ['GPS location', lat != null && html`<a href="${mapAddress(place)}" target="_blank" rel="noopener">${place}</a>`],
  ])
  printDocument(
    `${name} — FLHA`,
    html`${recordHead(header, assessmentName())}${facts}${signOffTable(signOffs, names)}${signatureLines('Supervisor', name)}`,
  )
}

export async function printToolboxTalk(
  talk: SeenOf<'safety_items'>,
  signOffs: SignOff[] | null = [],
  people: Names = {},
  business?: string,
): Promise<void> {
  const { name, header } = await letterhead(business)
  const isChecklist = talk.kind === 'checklist'
  const ppe = talk.ppe ?? []
  const facts = factTable([
    ['Topic', html`<b data-no-tr>${talk.title}</b>`],
    ['Type', ownWord(isChecklist ? 'Checklist' : 'Toolbox talk')],
    ['Date', dated(talk.topic_date)],
    ['Presented by', talk.presented_by],
    ['Status', stateOf(talk.status)],
    ['Hazards', written(talk.hazards)],
    ['Key points / discussion', written(talk.body)],
    ['PPE required', ppe.length > 0 && listed(ppe)],
    ['Corrective actions', written(talk.actions)],
  ])
  // The requirement is tested before the worker's answer: a talk that lists no PPE gives 'n/a'
  // even where ppe_confirmed is set. Otherwise the cell is a tick or a dash.
  const equipped = ({ ppe_confirmed }: SignOff) => (ppe.length ? (ppe_confirmed ? '✓' : '—') : 'n/a')
  // 'Safety talk' goes into the title when the talk has none of its own. With a title that middle
  // part is empty.
  printDocument(
    [name, talk.title ? '' : 'Safety talk', talk.title],
    html`${recordHead(header, isChecklist ? 'Safety checklist' : 'Toolbox talk')}${facts}
      ${signOffTable(signOffs, namesIn(people), equipped)}${signatureLines('Presented by', name)}`,
  )
}

/**
 * Takes either shape of Names and always makes a new Map, so that the callers can use get on it.
 * It is a constant further down than its callers, which works because they run after the module
 * has loaded.
 */
const namesIn = (people: Names) => new Map(people instanceof Map ? people : Object.entries(people))

function signOffTable(
  signOffs: SignOff[] | null,
  names: Map<string, string>,
  equipped?: (signOff: SignOff) => string,
): Markup {
  // Sign-offs without a signing time are dropped before anything is counted. Of three with one
  // unsigned, two rows are printed and the heading says (2). A null list prints as an empty one.
  const signed = (signOffs ?? []).filter(({ signed_at }) => signed_at)
  const rows = signed.map((signOff) => [
    names.get(signOff.worker ?? '') ?? ownWord('Worker'),
    fmtDate(signOff.signed_at),
    ...(equipped ? [equipped(signOff)] : []),
    signOff.signature ? html`<img class="signature" src="${signOff.signature}" alt="Signature">` : ownWord('signed'),
  ])
  // The PPE head depends on the same test as the PPE cell in the rows above. Change both together,
  // or the signatures slide under the wrong head.
  const heads = ['Name', 'Signed', ...(equipped ? ['PPE'] : []), 'Signature']
  return html`<h2>Crew sign-off (${signed.length})</h2>${recordTable({ heads, rows, none: 'No signatures yet' })}`
}

/** The register as the safety hub works it out. */
export interface IncidentRegister {
  incidents?: Incident[] | null
  /**
   * A share in percent, not a fraction: 80 prints as "80%", and 0.8 would print as "0.8%".
   */
  flhaPct?: number | null
  talkPct?: number | null
  openInc?: number | null
  trir?: number | null
  daysSince?: number | null
}

interface Incident {
  date?: string | null
  who?: string | null
  trade?: string | null
  job?: string | null
  detail?: string | null
  type?: string | null
  severity?: string | null
  status?: string | null
}

/**
 * Labels for the known incident types. A type that isn't here prints as it was stored.
 */
const KINDS = new Map([
  ['injury', 'Injury'],
  ['site', 'Site incident'],
  ['logged', 'Logged incident'],
])

export async function printIncidentRegister(register: IncidentRegister, business: string): Promise<void> {
  const { name, header } = await letterhead(business)
  const { flhaPct, talkPct, openInc, trir, daysSince } = register
  const incidents = register.incidents ?? []
  // Compares with null, not for truth, so that a day with no compliance prints "0%" and a dash is
  // kept for a figure that isn't known.
  const percent = (share: number | null | undefined) => (share == null ? '—' : `${share}%`)
  // Missing figures differ in meaning: no count of open incidents prints as 0, no TRIR as a dash,
  // and no days since a recordable as a clean sheet. The ?? keeps a real 0 days, which is an
  // incident today.
  const figures = [
    ['FLHA compliance today', percent(flhaPct)],
    ['Toolbox talk today', percent(talkPct)],
    ['Open incidents (30 days)', openInc ?? 0],
    ['TRIR (12-mo est.)', trir == null ? '—' : fixed(Number(trir), 2)],
    ['Days since last recordable', daysSince ?? 'clean sheet'],
  ]
  // The last column takes the severity, or failing that the type's label, and adds the status
  // unless it is 'open'. With no severity, type 'injury' and status 'closed' it reads "Injury ·
  // closed".
  const log = recordTable({
    heads: ['Date', 'Person', 'Project', 'What happened', 'Severity / status'],
    rows: incidents.map(({ date, who, trade, job, detail, type, severity, status }) => [
      html`<span class="whole">${fmtDate(date)}</span>`,
      [who || '—', trade].filter(Boolean).join(' · '),
      job || '—',
      detail,
      html`${[readable(severity) || (KINDS.get(type ?? '') ?? type), status !== 'open' && status].filter(Boolean).join(' · ')}`,
    ]),
    none: 'No incidents on record — clean sheet.',
  })
  printDocument(
    `${name} — Incident register`,
    html`${recordHead(header, 'Safety incident register')}<h2>Safety summary</h2>
      <table class="figures"><tbody>${figures.map(([label, value]) => html`<tr><th>${label}</th><td class="r">${value}</td></tr>`)}</tbody></table>
      <h2>Incident log (${incidents.length})</h2>${log}${signatureLines('Safety officer', name)}`,
  )
}
