/*
 * Judges a crew by its tickets and its apprentices, without loading or writing anything.
 * `ticketsOf` sorts the stored tickets into valid and expired ones, and `coverageOf` and
 * `leadWarning` look people up in that result. `supervisionOf` needs only the people themselves.
 */
import { displayName } from '../../core/format'
import type { Person, Ticket } from './project'

/** The tickets that people hold, and those that have run out. */
export interface Tickets {
  /**
   * Both maps go from a person's id to ticket types. A type can stand in both for one person who
   * has an old and a renewed ticket, so readers ask `valid` first.
   */
  valid: Map<string, Set<string>>
  expired: Map<string, Set<string>>
}

export function ticketsOf(held: Ticket[], today: string): Tickets {
  const tickets: Tickets = { valid: new Map(), expired: new Map() }
  for (const { profile_id, type, is_verified, expiry_date } of held) {
    // Only an explicit false shuts a ticket out; one whose check is null still counts.
    if (is_verified === false) continue
    // Dates written as year-month-day sort correctly as text. A ticket is good through its last
    // day, and one without a date doesn't run out.
    const kind = expiry_date && expiry_date < today ? tickets.expired : tickets.valid
    kind.set(profile_id, (kind.get(profile_id) ?? new Set()).add(type))
  }
  return tickets
}

const COVERAGE = {
  covered: { mark: '✓', pill: 'paid', note: '', hint: 'A crew member holds this ticket' },
  expired: {
    mark: '⛔',
    pill: 'overdue',
    note: ' expired',
    hint: 'A crew member holds this ticket but it has EXPIRED',
  },
  missing: { mark: '⚠', pill: 'overdue', note: '', hint: 'No qualified crew member holds this ticket' },
}

/** Whether somebody of a crew holds a ticket that the project needs. */
export function coverageOf(ticket: string, crew: string[], { valid, expired }: Tickets): (typeof COVERAGE)['covered'] {
  // The whole crew is searched for a valid ticket before any expired one counts, so the order of
  // the crew doesn't matter.
  if (crew.some((person) => valid.get(person)?.has(ticket))) return COVERAGE.covered
  return crew.some((person) => expired.get(person)?.has(ticket)) ? COVERAGE.expired : COVERAGE.missing
}

export interface Remark {
  mark?: string
  text: string
  pill: 'paid' | 'unpaid' | 'overdue'
  hint?: string
}

/** Whether the apprentices of a crew have somebody to learn from; nothing where there are none. */
export function supervisionOf(crew: Person[]): Remark[] {
  const apprentices = crew.filter(({ is_apprentice }) => is_apprentice)
  if (!apprentices.length) return []
  // Somebody who is both journeyman and master counts once.
  const supervisors = crew.filter(({ is_journeyman, is_master }) => is_journeyman || is_master).length
  const count = `${apprentices.length} app : ${supervisors} J/M`
  // Only the person's own `mentor_id` counts here; the mentor needn't be on this crew.
  const alone = apprentices.filter(({ mentor_id }) => !mentor_id).map((person) => displayName(person) || 'Apprentice')
  // Zero supervisors must be asked first, because one apprentice to none would also pass as "more
  // apprentices than supervisors". Two to one is light, one to one is supervised. The remark about
  // mentors comes on top of any of the three.
  return [
    supervisors === 0
      ? {
          text: `${apprentices.length} apprentice${apprentices.length > 1 ? 's' : ''} · no journeyman on crew`,
          pill: 'overdue',
          hint: 'An apprentice is on this crew with no journeyman or master to supervise.',
        }
      : apprentices.length > supervisors
        ? {
            text: `supervision light · ${count}`,
            pill: 'unpaid',
            hint: 'More apprentices than supervisors on this crew.',
          }
        : {
            mark: '✓ ',
            text: `supervised · ${count}`,
            pill: 'paid',
            hint: 'Apprentices on this crew, and the journeymen and masters who supervise them.',
          },
    ...(alone.length
      ? [
          {
            text: `no mentor: ${alone.join(', ')}`,
            pill: 'unpaid' as const,
            hint: 'Assign a mentor in the Compliance tab.',
          },
        ]
      : []),
  ]
}

/** What the office should know when the new lead lacks tickets that the project requires; nothing when none is missing. */
export function leadWarning(
  lead: Person,
  required: string[],
  tickets: Tickets,
  labelOf: (ticket: string) => string,
): string {
  // An expired ticket counts as missing too, and so does every ticket for a lead who holds none.
  const missing = required.filter((ticket) => !tickets.valid.get(lead.id)?.has(ticket))
  if (!missing.length) return ''
  const name = lead.full_name || lead.business || 'This worker'
  // Picked from the missing ones, so an old ticket that has since been renewed isn't mentioned.
  const expired = missing.filter((ticket) => tickets.expired.get(lead.id)?.has(ticket))
  const list = (some: string[]) => some.map(labelOf).join(', ')
  const [have, them] = expired.length > 1 ? ['tickets have', 'them'] : ['ticket has', 'it']
  return [
    '⚠ Crew-lead ticket check',
    `${name} is set as crew lead but doesn't hold: ${list(missing)}.`,
    `This job requires ${required.length > 1 ? 'those tickets' : 'that ticket'}. The assignment was saved — assign a ticketed lead, or make sure a qualified crew member covers it (shown in the Tickets row).`,
    ...(expired.length
      ? [`⛔ Note: ${name}'s ${list(expired)} ${have} EXPIRED — renew before relying on ${them}.`]
      : []),
  ].join('\n\n')
}
