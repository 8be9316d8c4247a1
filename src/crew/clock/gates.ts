import { supa } from '../../core/client'
import { SPECIALTY_LABELS } from '../../core/constants'
import { fmtDate, today10 } from '../../core/format'
import { WF } from '../../core/namespace'
import { $ } from '../../core/page'
import { certGap } from '../../core/route'
import { mergeQueuedAcks } from '../../core/sync/reads'
import { isOffline } from '../../core/sync/replay'
import { crew } from '../context'
import { within } from '../session'

/** Why somebody may not clock in yet, and the view where they can put it right. */
export interface Stop {
  message: string
  view?: string
}

/** A phone without signal keeps nobody from the clock: what can't be read asks for nothing. */
const PATIENCE = 8000

const ASSESSMENT = 'Field Level Hazard Assessment'

/** What the industry calls the hazard assessment. */
export function _flhaTitle(): string {
  const { _term: term } = WF as { _term?: (word: string) => string }
  return term?.(ASSESSMENT) || ASSESSMENT
}

/**
 * Asks the three gates at once; the first that is shut is told. A signature can only be asked for where the page has
 * the list to sign in: without it the gate would never open.
 */
export async function findStop(job: string): Promise<Stop | null> {
  if (!crew.profile.employer || isOffline()) return null
  const gates = [$('safety-list') && briefing(job), job && $('flha-list') && assessment(job), job && tickets(job)]
  const stops = await Promise.all(gates.map((gate) => (gate ? within(gate, null, PATIENCE) : null)))
  return stops.find(Boolean) ?? null
}

async function briefing(job: string): Promise<Stop | null> {
  const { data } = await supa
    .from('safety_items')
    .select('id, title, job_id')
    .eq('employer', crew.profile.employer!)
    .eq('active', true)
    .eq('topic_date', today10())
    .retry(false)
  const due = (data ?? []).filter((item) => !item.job_id || item.job_id === job)
  const signed = await signedOf('safety_ack', 'safety_item', due)
  const open = due.filter(({ id }) => !signed.has(id))
  if (!open.length) return null
  const titles = open.map(({ title }) => `• ${title}`).join('\n')
  return {
    message: `⚠️ Safety first — please review and sign today's Safety Briefing before you clock in:\n\n${titles}`,
    view: 'view-safety',
  }
}

async function assessment(job: string): Promise<Stop | null> {
  const { data } = await supa
    .from('flha')
    .select('id')
    .eq('employer', crew.profile.employer!)
    .eq('job_id', job)
    .eq('assessment_date', today10())
    .retry(false)
  const signed = await signedOf('flha_ack', 'flha_id', data ?? [])
  if ((data ?? []).every(({ id }) => signed.has(id))) return null
  const title = _flhaTitle()
  const name = title === ASSESSMENT ? `${title} (FLHA)` : title
  return {
    message: `⚠️ Sign today's ${name} for this job before you clock in — it keeps you and the crew safe.`,
    view: 'view-flha',
  }
}

/** Which of the records the person has signed, here without signal included. */
async function signedOf(
  table: 'safety_ack' | 'flha_ack',
  column: 'safety_item' | 'flha_id',
  records: { id: string }[],
): Promise<Set<string>> {
  if (!records.length) return new Set()
  const ids = records.map(({ id }) => id)
  const { data, error } = await supa
    .from(table)
    .select('*')
    .eq('worker', crew.user.id)
    .in(column as never, ids)
    .retry(false)
  // A gate that can't be read stays open.
  if (error) return new Set(ids)
  const acks = await mergeQueuedAcks(data as Record<string, any>[], table)
  return new Set(acks.filter(({ signed_at }) => signed_at).map((ack) => ack[column]))
}

async function tickets(job: string): Promise<Stop | null> {
  const required = crew.jobs.find(({ id }) => id === job)?.required_specialties
  if (!required?.length) return null
  const { data, error } = await supa
    .from('specialist_endorsements')
    .select('type, is_verified, expiry_date')
    .eq('profile_id', crew.user.id)
    .retry(false)
  const gaps = error ? [] : certGap(required, data)
  if (!gaps.length) return null
  const lines = gaps.map(({ type, reason, expiry }) => {
    const why = reason === 'expired' ? `expired ${fmtDate(expiry)}` : 'not on file'
    return `• ${SPECIALTY_LABELS[type] ?? type} — ${why}`
  })
  return {
    message:
      `⛔ This job requires certifications you don't have valid:\n\n${lines.join('\n')}\n\n` +
      "Ask the office to update your tickets before you clock in — you're not cleared for this work yet.",
  }
}
