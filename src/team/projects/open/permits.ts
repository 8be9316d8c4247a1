/*
 * Lists the permits of the open project, adds new ones as drafts and moves them from one status to
 * the next. One table of steps decides both what the button on a row says and which status a click
 * writes, so the two agree. The select of holders is filled again whenever the project's fields
 * are, through a function that the punch list shares.
 */
import { dayAfter } from '../../../business/calendar'
import { todayAt } from '../../../business/settings'
import { fmtDate } from '../../../core/format'
import { hasChanged } from '../../../core/has-changed'
import { draw, html, type Markup } from '../../../core/html'
import { $ } from '../../../core/page'
import { run } from '../../../shell/areas'
import { workerOpts } from '../choices'
import { projects } from '../projects'
import { current, nameOf } from './current'
import { fields } from './open'
import { anew, asksToDelete, type RecordOf, readOf, step } from './records'
import { adds, section, typed } from './section'

type Permit = RecordOf<'permits'>

/**
 * Keyed by the status a permit has now: pill is the class it is shown with, label the text of the
 * button, next the status the button writes. Reopening a closed permit leads back to pulled, not
 * to draft.
 */
const STEPS = new Map([
  ['draft', { pill: 'draft', label: 'Mark pulled', next: 'pulled' }],
  ['pulled', { pill: 'unpaid', label: 'Mark inspected', next: 'inspected' }],
  ['inspected', { pill: 'sent', label: 'Close', next: 'closed' }],
  ['closed', { pill: 'paid', label: 'Reopen', next: 'pulled' }],
])
/**
 * Serves a status that isn't a key above. Its empty pill makes the row show the status as bare
 * text.
 */
const REOPEN = { pill: '', label: 'Reopen', next: 'pulled' }

const permits = section<Permit>({
  id: 'jd-permits',
  list: 'permit-list',
  none: 'No permits yet.',
  unread: 'The permits of this project could not be loaded.',
  read: (job) => readOf('permits', job),
  row,
  respond: {
    open: anew('permits', (permit) =>
      run('_printPermitDoc', permit, projects.business, current()?.name, nameOf(permit.pulled_by)),
    ),
    next: (permit) => hasChanged(step('permits', permit, { status: (STEPS.get(permit.status) ?? REOPEN).next })),
    delete: asksToDelete('permits', 'permit', ({ permit_type, permit_number }) =>
      [permit_type, permit_number && `#${permit_number}`].filter(Boolean).join(' '),
    ),
  },
  // The section is handed over as a function, so permits is read when adds asks for it and not
  // while it is still being assigned.
  wire: () =>
    adds('permit-form', () => permits, {
      table: 'permits',
      // Blank optional boxes become null, which the row shows as a dash. The type and the holder
      // are not among the boxes to clear.
      entered: () => ({
        permit_type: typed('permit-type'),
        permit_number: typed('permit-number') || null,
        authority: typed('permit-authority') || null,
        pulled_by: typed('permit-holder') || null,
        issued_date: typed('permit-issued') || null,
        expiry_date: typed('permit-expiry') || null,
        status: 'draft',
        created_by: window.__auditActor || null,
      }),
      clear: ['permit-number', 'permit-authority', 'permit-issued', 'permit-expiry'],
      line: 'permit-msg',
      done: 'Permit added ✓',
    }),
})

fields.push(() => offerPeople('permit-holder', '— Holder —'))

/** The people of the business in a select of a form. Who was chosen stays. */
export function offerPeople(field: string, none: string): void {
  const select = $<HTMLSelectElement>(field)!
  // The value is read before draw replaces the options, which is what keeps the choice. Until the
  // people are loaded the list of them is empty.
  draw(select, workerOpts(projects.data?.activeWk ?? [], select.value, none))
}

function row({ id, permit_type, permit_number, authority, pulled_by, status, expiry_date }: Permit): Markup {
  const { pill, label } = STEPS.get(status) ?? REOPEN
  return html`<tr data-id="${id}">
    <td class="ac-title"><div><b>${permit_type}</b>${permit_number && html`<small>#${permit_number}</small>`}</div></td>
    <td>${authority || '—'}</td>
    <td data-no-tr>${nameOf(pulled_by) ?? '—'}</td>
    <td>${pill ? html`<span class="pill ${pill}">${status}</span>` : status}</td>
    <td><div>${expiry(expiry_date)}</div></td>
    <td><div class="acts"><button type="button" class="mini" data-do="open">Open</button>
      <button type="button" class="mini" data-do="next">${label}</button>
      <button type="button" class="mini danger" data-do="delete" title="Delete" aria-label="Delete"><i data-ic=trash></i></button></div></td>
  </tr>`
}

/**
 * Dates compare as text, which sorts rightly in year-month-day form. With today at 2025-03-01, a
 * permit of 2025-02-28 has expired, one from 2025-03-01 up to 2025-03-31 gets the warning, and one
 * of 2025-04-01 is plain. The last day itself does not count as expired.
 */
function expiry(date: string | null): Markup {
  if (!date) return html`<span class="muted">—</span>`
  const today = todayAt(projects.business)
  if (date < today) return html`<span class="pill overdue"><span class="pic">⛔ </span>expired ${fmtDate(date)}</span>`
  if (date <= dayAfter(today, 30))
    return html`<span class="pill unpaid"><span class="pic">⚠ </span>${fmtDate(date)}</span>`
  return html`${fmtDate(date)}`
}
