/*
 * Decides whether somebody may clock in on a job, by looking for an unsigned briefing, an unsigned
 * assessment and missing certificates. The three checks run side by side, and each gives either
 * null or a message for the person. The two that concern papers share one search for the first
 * unsigned one, and hand back what is needed to show and sign it. A read that fails counts as
 * nothing to ask for.
 */
import { certGap } from '../../business/certificates'
import { specialtyName } from '../../business/constants'
import { assessmentName, assessmentTitle, hazardName } from '../../business/hazards'
import { assessmentParts, talkParts } from '../../business/signing'
import { supa } from '../../core/client'
import { fmtDate } from '../../core/format'
import { mergeQueuedAcks } from '../../core/sync/reads'
import { isOffline } from '../../core/sync/replay'
import { crew, today } from '../context'
import { readTickets } from '../facts'
import { within } from '../session'
import type { Paper } from './signature'

/** Why somebody may not clock in yet, and what they can sign to put it right. */
export interface Stop {
  message: string
  paper?: Paper
}

/** A phone without signal keeps nobody from the clock: what can't be read asks for nothing. */
const PATIENCE = 8000

/** Asks the three gates at once; the first that is shut is told. */
export async function findStop(job: string): Promise<Stop | null> {
  if (!crew.profile.employer || isOffline()) return null
  // Without a job only the briefing is asked for. The order of this list decides which stop is
  // told, not the order of the answers: an unsigned briefing comes before a missing ticket even if
  // the tickets were read sooner.
  const gates = [briefing(job), job && assessment(job), job && tickets(job)]
  const stops = await Promise.all(gates.map((gate) => (gate ? within(gate, null, PATIENCE) : null)))
  return stops.find(Boolean) ?? null
}

async function briefing(job: string): Promise<Stop | null> {
  const { data } = await supa
    .from('safety_items')
    .select('id, title, job_id, hazards, body, ppe, actions')
    .eq('employer', crew.profile.employer!)
    .eq('active', true)
    .eq('topic_date', today())
    .order('created_at')
    .retry(false)
  // A briefing without a job is meant for every job, one with a job only for that one. After a
  // failed read data is null, which leaves nothing due.
  const due = (data ?? []).filter((item) => !item.job_id || item.job_id === job)
  const item = await firstUnsigned('safety_ack', 'safety_item', due)
  if (!item) return null
  return {
    message: "⚠️ Safety first — please review and sign today's Safety Briefing before you clock in:",
    paper: {
      kind: 'Safety Briefing',
      title: item.title,
      parts: talkParts(item),
      ppe: item.ppe ?? [],
      table: 'safety_ack',
      column: 'safety_item',
      id: item.id,
    },
  }
}

async function assessment(job: string): Promise<Stop | null> {
  const { data } = await supa
    .from('flha')
    .select('id, risks, control_measures')
    .eq('employer', crew.profile.employer!)
    .eq('job_id', job)
    .eq('assessment_date', today())
    .order('created_at')
    .retry(false)
  const found = await firstUnsigned('flha_ack', 'flha_id', data ?? [])
  if (!found) return null
  return {
    message: `⚠️ Sign today's ${assessmentName()} for this job before you clock in — it keeps you and the crew safe.`,
    paper: {
      kind: assessmentTitle(),
      title: crew.jobName[job] ?? 'Project',
      parts: assessmentParts((found.risks ?? []).map(hazardName), found.control_measures),
      ppe: [],
      table: 'flha_ack',
      column: 'flha_id',
      id: found.id,
    },
  }
}

/** The first of the papers that the person hasn't signed, here without signal included. */
async function firstUnsigned<Entry extends { id: string }>(
  table: Paper['table'],
  column: Paper['column'],
  papers: Entry[],
): Promise<Entry | undefined> {
  if (!papers.length) return undefined
  const { data, error } = await supa
    .from(table)
    .select('*')
    .in('worker', crew.selves)
    .in(
      column as never,
      papers.map(({ id }) => id),
    )
    .retry(false)
  // A gate that can't be read stays open.
  if (error) return undefined
  // Signatures still waiting on the phone must be added before the set is built, or somebody who
  // has just signed would be stopped again.
  const acks = await mergeQueuedAcks(data as Record<string, any>[], table)
  // A row without signed_at is no signature. With papers p1 and p2, p1 signed and p2 only having
  // such a row, p2 is returned. Papers keep the order they were read in, so the earliest created
  // comes first.
  const signed = new Set(acks.filter(({ signed_at }) => signed_at).map((ack) => ack[column]))
  return papers.find(({ id }) => !signed.has(id))
}

/**
 * This stop carries no paper, because a missing certificate can't be put right by signing. A job
 * that isn't in crew.jobs, or that requires nothing, passes.
 */
async function tickets(job: string): Promise<Stop | null> {
  const required = crew.jobs.find(({ id }) => id === job)?.required_specialties
  if (!required?.length) return null
  const { data, error } = await readTickets(crew.selves)
  const gaps = error ? [] : certGap(required, data)
  if (!gaps.length) return null
  const lines = gaps.map(({ type, reason, expiry }) => {
    const why = reason === 'expired' ? `expired ${fmtDate(expiry)}` : 'not on file'
    return `• ${specialtyName(type)} — ${why}`
  })
  return {
    message:
      `⛔ This job requires certifications you don't have valid:\n\n${lines.join('\n')}\n\n` +
      "Ask the office to update your tickets before you clock in — you're not cleared for this work yet.",
  }
}
