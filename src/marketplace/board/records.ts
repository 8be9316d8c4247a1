/*
 * Gives the shapes of a job, a connection and a message, and the small functions that turn their
 * fields into words and badges. Job and Connection both extend Told, so a helper that takes Told
 * serves either of them. Missing values mostly pass through as null, false or an empty string, and
 * dotted or the template that uses them then leaves them out. None of the functions changes the
 * record it is given.
 */
import { fmtDate } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { type Band, counted, dollars, nameOf } from '../words'

/** What a business knows of a homeowner's job. */
interface Told {
  title: string
  trade_label: string | null
  trade_label_fr: string | null
  service_label: string | null
  service_label_fr: string | null
  fixture: string | null
  issues: { label: string }[] | null
  issue_other: string | null
  budget_band: string | null
  timing: string | null
  preferred_date: string | null
  city: string | null
  region: string | null
  country: string | null
  details: string | null
  created_at: string
  homeowner_jobs: number
  repeat_with_you: number
}

export interface Job extends Told {
  id: string
  expires_at: string | null
  homeowner_account: boolean
  homeowner_since: string | null
  homeowner_has_phone: boolean
  fee_if_chosen: number
  matched_count: number | null
  opened_by: number | null
  interest_count: number
  estimates_count: number
  shortlisted_count: number
  my_status: null | 'interested' | 'shortlisted'
  my_quote_low: number | null
  my_quote_high: number | null
  i_opened: boolean
  photos: string[] | null
}

export interface Connection extends Told {
  id: string
  job_id: string
  responses: number
  /** The contact details are there only then. */
  unlocked: boolean
  homeowner_name: string | null
  homeowner_phone: string | null
  homeowner_email: string | null
  address: string | null
  postal: string | null
  fee_amount: number
  fee_status: string
  /**
   * The empty string is a value of its own here, drawn as "Open" by connectionPills.
   */
  outcome: '' | 'quoted' | 'hired' | 'lost'
  job_status: string
  /** Others can still show interest in the job. */
  on_board: boolean
  /** The business's own job that this became. */
  opened_as: string | null
}

export interface Message {
  sender: string
  body: string
  created_at: string
}

/** The same, with its trade and kind of work in the reader's language as far as they have names in it. */
export function named<One extends Told>(one: One): One {
  // The result is a copy whose two labels may no longer be the English ones. To name a record in
  // another language, start from the original and not from a result of this function.
  const { trade_label, trade_label_fr, service_label, service_label_fr } = one
  return {
    ...one,
    trade_label: nameOf({ label_en: trade_label, label_fr: trade_label_fr }),
    service_label: nameOf({ label_en: service_label, label_fr: service_label_fr }),
  }
}

const TIMING: Record<string, string> = {
  asap: 'ASAP',
  this_week: 'This week',
  this_month: 'This month',
  flexible: 'Flexible',
}
/**
 * A timing that isn't in the table is shown as it came, and null stays null.
 */
export const timingOf = ({ timing }: Told) => (timing && TIMING[timing]) || timing

/**
 * A key that no longer has a band is shown as the bare key. A job without a budget gives null,
 * which dotted drops.
 */
export const bandOf = ({ budget_band }: Told, bands: Band[]) =>
  bands.find(({ key }) => key === budget_band)?.label ?? budget_band

/**
 * With no issues at all this is an empty string, which is what lets a card leave out its "What is
 * wrong" paragraph.
 */
export const issuesOf = ({ issues, issue_other }: Told) =>
  [...(issues ?? []).map(({ label }) => label), issue_other].filter(Boolean).join(' · ')

/**
 * Everything falsy is dropped, the number 0 too, so a count that should show when it is zero has
 * to be passed as text.
 */
export const dotted = (parts: unknown[]) => parts.filter(Boolean).join(' · ')
export const placeOf = ({ city, region }: Told) => [city, region].filter(Boolean).join(', ')

export const statusPill = ({ my_status }: Job): Markup | false =>
  my_status === 'shortlisted'
    ? html`<span class="pill paid">Chose you</span>`
    : my_status === 'interested' && html`<span class="pill draft">Interested</span>`

/**
 * Earlier connections with this business take precedence over the number of jobs posted, so there
 * is at most one badge. A homeowner with a single job and no such connection gets none.
 */
export function repeatBadge({ repeat_with_you: before, homeowner_jobs: jobs }: Told): Markup | false {
  if (before > 0) {
    return html`<span class="pill paid" title="This homeowner has connected with you before">Repeat customer · chose you ${before + 1} times</span>`
  }
  return (
    jobs > 1 &&
    html`<span class="pill" title="This homeowner has posted on Wrenfold before">Repeat customer · ${jobs} jobs posted</span>`
  )
}

/**
 * Each pair is the pill's class and its word.
 */
const OUTCOMES = {
  hired: ['paid', 'Hired'],
  lost: ['', 'Not hired'],
  quoted: ['draft', 'Quoted'],
  '': ['draft', 'Open'],
}

/** How far it got, and what it costs. */
export function connectionPills({ outcome, fee_amount, fee_status }: Connection): Markup {
  // The fallback is for an outcome outside the declared four, which the types can't rule out in
  // data from the server. It reads as "Open".
  const [look, word] = OUTCOMES[outcome] ?? OUTCOMES['']
  // Any status but these two gets the overdue look, and the status itself is printed in the pill
  // as it is.
  const isSettled = fee_status === 'paid' || fee_status === 'waived'
  return html`<span class="pill ${look}">${word}</span> <span class="pill ${isSettled ? 'paid' : 'overdue'}">fee ${dollars(fee_amount)} · ${fee_status}</span>`
}

export const responsesOf = ({ responses }: Connection) => counted(responses ?? 0, 'response')
export const dayOf = (at: string | null) => fmtDate(at)
