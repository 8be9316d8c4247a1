/*
 * Shows whether a business has the masters, tickets, mentors and permits it needs, and lets the
 * office change them. Reading takes in people, endorsements and permits, leaves out whoever has
 * left, and gives one set of data from which the figures, the table and the form for endorsements
 * are all drawn. A change in a control writes to the person's profile, and everything is then
 * loaded and drawn again. Dates take a detour: while they are typed, saving waits until the field
 * loses the focus.
 */
import { specialtyName } from '../../business/constants'
import { approvesTime } from '../../business/managing'
import { nameToChoose, people, readPeople, whoWorks } from '../../business/people/people'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { fmtDate } from '../../core/format'
import { hasChanged } from '../../core/has-changed'
import { draw, html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { publish } from '../../core/namespace'
import { $ } from '../../core/page'
import { pageAll } from '../../core/reading'
import { view } from '../../core/view'
import { offerCrew, wireEndorsementForm } from './form'
import { type Endorsement, holds, type Member, type Permit, permitsOf, standingOf, TIERS, tierOf } from './standing'

/**
 * Optional, because the function is there only once this module has run and published it.
 */
declare module '../../core/namespace' {
  interface Namespace {
    initCompliance?: typeof initCompliance
  }
}

interface Compliance {
  /**
   * Those on staff, with mentors who left already taken out.
   */
  crew: Member[]
  /** Who new tickets are entered for: each person once. */
  choices: Member[]
  /** What they are called where one is chosen. */
  names: Map<string, string>
  endorsements: Endorsement[]
  /**
   * These belong to the business, not to a person, so they aren't narrowed to the staff.
   */
  permits: Permit[]
}

/** Whether the business may work in its trade: masters, tickets, apprentices and permits. */
const compliance = view<Compliance>({
  id: 'view-compliance',
  unread: 'The tickets of your crew could not be loaded.',
  async read(business) {
    const [everybody, records, endorsements, permits] = await Promise.all([
      readPeople(business),
      people.all(
        business,
        [
          'id',
          'full_name',
          'trade',
          'is_apprentice',
          'is_journeyman',
          'is_master',
          'cert_expiry',
          'mentor_id',
          'active',
        ],
        { role: 'worker' },
      ),
      pageAll<Endorsement>((from, to) =>
        supa
          .from('specialist_endorsements')
          .select('id, profile_id, type, ticket_number, expiry_date')
          .eq('employer_id', business)
          .order('type')
          .order('id')
          .range(from, to),
      ),
      pageAll<Permit>((from, to) =>
        supa.from('permits').select('status, expiry_date').eq('employer', business).order('id').range(from, to),
      ),
    ])
    // Whoever has left is no master on staff, mentors nobody and renews no ticket.
    const staff = new Map(records.filter(({ active }) => active !== false).map((member) => [member.id, member]))
    // Someone whose `active` isn't set counts as staff; only a plain false leaves them out. A
    // mentor who isn't on staff is blanked in this copy alone, not in the database: if Joe leaves,
    // his apprentice Sam shows up without a mentor, and has Joe again if he returns.
    const crew = [...staff.values()].map((member) => ({
      ...member,
      mentor_id: staff.has(member.mentor_id ?? '') ? member.mentor_id : null,
    }))
    // Both lists have to agree: whoever is offered in the form is in the crew and among those that
    // `whoWorks` gives.
    const once = new Set(whoWorks(everybody).map(({ id }) => id))
    return {
      crew,
      choices: crew.filter(({ id }) => once.has(id)),
      names: new Map(everybody.map((person) => [person.id, nameToChoose(person)])),
      endorsements: endorsements.filter(({ profile_id }) => staff.has(profile_id)),
      permits,
    }
  },
  draw(data) {
    drawFigures(data)
    draw($('comp-permits'), data.permits.length ? permitsMarkup(data.permits) : html``)
    const none = html`<tr data-nohit><td colspan="3">No crew yet — invite workers in Team.</td></tr>`
    draw($('comp-list'), data.crew.length ? html`${data.crew.map((member) => row(member, data))}` : none)
    // Offered on every draw, so that the form follows changes in crew and trades.
    offerCrew(data.choices, data.names)
  },
  blank: () => $('comp-list')?.replaceChildren(),
  wire(element) {
    // The form gets the view itself, from which it takes the business and which it reloads after
    // saving.
    wireEndorsementForm(compliance)
    followTyping(element)
  },
  respond: {
    tier: (id, _data, control) => {
      const chosen = (control as HTMLSelectElement).value
      // Writes a flag for each tier, so the former one is cleared in the same step: “journeyman”
      // sets `is_journeyman` to true and the others to false. The empty choice sets all of them to
      // false.
      return save(id, Object.fromEntries(TIERS.map((tier) => [`is_${tier}`, tier === chosen])))
    },
    // The mark is an empty string, hence the comparison with undefined. A date picked without the
    // keyboard has no mark and is saved at once; a typed one is left to `followTyping`.
    expiry: (id, _data, control) => control.dataset.typed === undefined && saveExpiry(id, control as HTMLInputElement),
    mentor: (id, _data, control) => save(id, { mentor_id: (control as HTMLSelectElement).value || null }),
    // The id is the endorsement's, not the person's: each pill has a `data-id` of its own inside
    // the row.
    async remove(id, { crew, endorsements }) {
      const { type, profile_id } = endorsements.find((endorsement) => endorsement.id === id)!
      const note = [specialtyName(type), crew.find((member) => member.id === profile_id)?.full_name]
        .filter(Boolean)
        .join(' · ')
      if (!(await openDialog({ title: 'Remove this endorsement?', note, okText: 'Remove', danger: true }))) return
      await hasChanged(supa.from('specialist_endorsements').delete().eq('id', id).select('id'))
      await compliance.load()
    },
  },
})

/**
 * Without a business nothing is opened.
 */
async function initCompliance(business?: string | null): Promise<void> {
  if (business) await compliance.open(business)
}

/**
 * An emptied field removes the date: the column takes null, not an empty text.
 */
const saveExpiry = (id: string, { value }: HTMLInputElement) => save(id, { cert_expiry: value || null })

/** A date that is typed goes through years like 0002 on its way: it counts once the person leaves its field. */
function followTyping(element: HTMLElement): void {
  // Listens on the whole panel, as the rows and their fields are replaced with every draw.
  element.addEventListener('keydown', ({ target }) => {
    const field = (target as Element).closest<HTMLElement>('[data-do="expiry"]')
    if (field) field.dataset.typed = ''
  })
  element.addEventListener('focusout', ({ target }) => {
    const field = (target as Element).closest<HTMLInputElement>('[data-typed]')
    if (!field) return
    // Taken off before the checks, so that a date picked later from the calendar is saved directly
    // again.
    delete field.dataset.typed
    // A half-typed date has an empty value and would wipe the stored one, so it is left alone.
    // `defaultValue` is the date the row was drawn with; if that is unchanged, there is nothing to
    // save.
    if (field.validity.badInput || field.value === field.defaultValue) return
    void busy(field, () => saveExpiry(field.closest<HTMLElement>('[data-id]')!.dataset.id!, field))
  })
}

/**
 * An update that matches no row is no error to the database, so the ids are selected back to tell
 * whether anything changed.
 */
async function save(id: string, change: Partial<Member>): Promise<void> {
  await hasChanged(supa.from('profiles').update(change).eq('id', id).select('id'))
  // What the controls show is what is stored.
  await compliance.load()
}

function drawFigures({ crew, endorsements }: Compliance): void {
  // The figures count only what `read` left in, so people who left affect none of them. With no
  // master the first card warns; with two apprentices alone the last one reads “⚠ 2”.
  const { masters, ending, journeymen, apprentices, alone } = standingOf(crew, endorsements)
  const figures: [label: string, value: string, state: '' | 'good' | 'warn'][] = [
    ['Master on staff', masters ? `✓ ${masters}` : '⛔ none', masters ? 'good' : 'warn'],
    ['Tickets expiring ≤90d', String(ending), ending ? '' : 'good'],
    ['Journeyman : Apprentice', `${journeymen} : ${apprentices}`, ''],
    ['Apprentices w/o mentor', alone ? `⚠ ${alone}` : '✓ 0', alone ? 'warn' : 'good'],
  ]
  const cards = $('comp-summary')!
  // Takes away `aria-busy`, so that assistive technology no longer treats the cards as still
  // loading.
  cards.ariaBusy = null
  draw(
    cards,
    html`${figures.map(([label, value, state]) => html`<div class="tile ${state}"><span>${label}</span><b>${pictured(value)}</b></div>`)}`,
  )
}

function permitsMarkup(permits: Permit[]): Markup {
  const { open, ending, expired } = permitsOf(permits)
  return html`<b>Permits</b> — ${open} open · ${ending ? html`<span class="soon">${ending} expiring ≤90d</span>` : 'none expiring soon'}${
    expired > 0 && html` · <span class="late">${expired} expired</span>`
  } <small>— manage permits per project under <a href="#view-team-jobs">Team → Jobs → Open</a>.</small>`
}

function row(member: Member, all: Compliance): Markup {
  const { id, full_name, trade, cert_expiry } = member
  const tier = tierOf(member)
  const name = full_name || '—'
  const named = (choice: string) => choice[0]!.toUpperCase() + choice.slice(1)
  const own = all.endorsements.filter(({ profile_id }) => profile_id === id)
  // Whoever may not approve time still sees the tier, mentor and date, but with those controls
  // disabled.
  const closed = !approvesTime() && html` disabled`
  return html`<tr data-id="${id}"><td class="ac-lead"><div><b data-no-tr>${name}</b> <small>${trade || '—'}</small>
      ${own.length > 0 && html`<div class="endorsements">${own.map(endorsementPill)}</div>`}</div></td>
    <td data-label="Tier"><div><select data-do="tier" aria-label="Tier of ${name}"${closed}>${option('', '—', tier)}${TIERS.map((choice) => option(choice, named(choice), tier))}</select>${member.is_apprentice && mentorPicker(member, all, closed)}</div></td>
    <td data-label="Cert expiry"><input type="date" data-do="expiry" aria-label="Certificate of ${name} expires" value="${cert_expiry}"${closed}></td></tr>`
}

function mentorPicker(
  { id, mentor_id, full_name }: Member,
  { crew, names }: Compliance,
  closed: Markup | false,
): Markup {
  // Nobody can mentor themselves, and an apprentice can't mentor another: it takes a journeyman or
  // a master of the current crew.
  const mentors = crew.filter((one) => one.id !== id && (one.is_journeyman || one.is_master))
  return html` <select data-do="mentor" aria-label="Mentor of ${full_name}"${closed}>${option('', '— none —', mentor_id ?? '')}${mentors.map(
    (mentor) => option(mentor.id, names.get(mentor.id) ?? 'Worker', mentor_id ?? ''),
  )}</select>${!mentor_id && html` <span class="pill unpaid" title="Apprentices should have an assigned mentor">no mentor</span>`}`
}

/**
 * The caller passes an empty string where nothing is chosen, which matches the option with the
 * empty value.
 */
function option(value: string, label: string, chosen: string): Markup {
  return html`<option value="${value}"${value === chosen && html` selected`}>${label}</option>`
}

/**
 * From what `holds` answers to the pill classes that certificates use as well.
 */
const COLOURS = { expired: 'overdue', due: 'unpaid', valid: 'paid' }

/**
 * An expired ticket says so instead of giving its date, and one without a date shows its name
 * alone: “Medical gas · EXPIRED” or just “Medical gas”.
 */
function endorsementPill({ id, type, ticket_number, expiry_date }: Endorsement): Markup {
  const standing = holds(expiry_date)
  const until = standing === 'expired' ? 'EXPIRED' : expiry_date && fmtDate(expiry_date)
  const label = specialtyName(type)
  return html`<span class="pill ${COLOURS[standing]}" title="${ticket_number}" data-id="${id}">${label}${until && ` · ${until}`}
    <button type="button" data-do="remove" aria-label="Remove ${label}"><i data-ic=close></i></button></span> `
}

publish({ initCompliance })
