/*
 * Puts partner applications before the operator and carries out what the operator decides about
 * them. The cells draw buttons whose data-do names an entry under respond, and that entry finds
 * its row by id among the loaded ones. Marking as reviewing and rejecting both end in decide,
 * which writes the status itself, while approving goes through the approve helper shared with the
 * other checks. Audit entries follow only after a decision has gone through.
 */
import { logAdmin } from '../../business/audit'
import { saying } from '../../core/busy'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { firstOf, fmtDate } from '../../core/format'
import { callFunction } from '../../core/functions'
import { html, type Markup, mailAddress } from '../../core/html'
import { stored } from '../../core/lists/portions'
import { table } from '../../core/lists/table'
import { actionsButton, chooseAction } from '../../core/sheet'
import { toast } from '../../core/toast'
import { lazyView } from '../../core/views'
import { approve, remind } from '../checks'
import { openUpload, showApplication } from './dossier'
import { waiting } from './waiting'

/**
 * One row of the stored listing. It is handed whole to showApplication, so the printed page needs
 * no second query for its texts.
 */
export interface Application {
  id: string
  created_at: string
  full_name: string | null
  email: string | null
  /**
   * While this is false, emailCell offers the button that mails a confirmation request.
   */
  email_confirmed: boolean
  address: string | null
  postal_code: string | null
  country: string | null
  /** City, region and country, as far as they are known. */
  place: string
  /** Where they want to find businesses. */
  region: string | null
  background: string | null
  /**
   * Either a web address or a path in the partner-uploads bucket; openUpload tells the two apart.
   */
  resume_url: string | null
  photo_url: string | null
  invited_by_code: string | null
  /**
   * Typed as any string, so a lookup by it can miss and needs a fallback.
   */
  state: string
}

/**
 * Pill class for each state. A state without an entry, such as 'new', gets 'draft' in the Status
 * column.
 */
const PILLS: Record<string, string> = { approved: 'paid', rejected: 'overdue', reviewing: 'unpaid' }

const applications = table<Application>({
  id: 'aff-apps',
  ofRecord: true,
  body: 'aff-apps-list',
  called: 'applications',
  source: stored('admin_list_affiliate_applications'),
  columns: [
    { head: 'Applied', text: ({ created_at }) => fmtDate(created_at), as: 'date', sort: 'created_at' },
    { head: 'Name', text: ({ full_name }) => full_name, cell: nameCell, as: 'ac-title', sort: 'full_name' },
    { head: 'Email', text: ({ email }) => email, cell: emailCell },
    { head: 'Location', text: ({ place, region }) => place || region || '—', cell: locationCell },
    { head: 'Resume', cell: resumeCell },
    {
      head: 'Invited by',
      // The plain text and the markup fall back to the same word, so both forms of the column
      // agree.
      text: ({ invited_by_code }) => invited_by_code || 'direct',
      cell: ({ invited_by_code }) =>
        invited_by_code ? html`<b data-no-tr>${invited_by_code}</b>` : html`<span class="muted">direct</span>`,
    },
    {
      head: 'Status',
      text: ({ state }) => state,
      cell: ({ state }) => html`<span class="pill ${PILLS[state] ?? 'draft'}">${state}</span>`,
    },
    { head: 'Actions', cell: actionsCell, as: 'num' },
  ],
  search: 'Search applications — name, email, place, code…',
  chips: ['new', 'reviewing', 'approved', 'rejected'].map((name) => ({
    name,
    label: name.charAt(0).toUpperCase() + name.slice(1),
  })),
  empty: 'No partner applications yet.',
  // A decision made here changes what still waits, so waiting has to load again.
  changed: () => waiting.load(),
  respond: {
    // The assertion rests on the id belonging to a row that was drawn from these same rows.
    actions: (id, { rows }, button) => offerMore(rows.find((row) => row.id === id)!, button),
    // resume_url can be asserted as well, because resumeCell draws this button only where one is
    // set.
    resume: (id, { rows }, button) =>
      saying(button, 'Opening…', () => openUpload(rows.find((row) => row.id === id)!.resume_url!)),
    confirm: (id, _all, button) => askToConfirm(id, button),
    remind: (id, { rows }, button) => remind('partner-email', rows.find((row) => row.id === id)!.email, button),
    approve: (id, _all, button) => accept(id, button),
  },
})

export function startApplications(): void {
  lazyView('aff-apps-list', () => applications.open(''))
}

function nameCell({ full_name, background }: Application): Markup {
  return html`<span data-no-tr><b>${full_name || '—'}</b>${background && html`<small>${firstOf(background, 90)}</small>`}</span>`
}

function emailCell({ email, email_confirmed }: Application): Markup {
  return html`<span><span data-no-tr>${mailAddress(email)}</span><br>${
    email_confirmed
      ? html`<span class="pill paid"><span class="pic">✓ </span>email confirmed</span>`
      : html`<span class="pill draft">email unconfirmed</span> <button type="button" class="mini" data-do="confirm">✉ Send confirm</button>`
  }</span>`
}

function locationCell({ address, place, region }: Application): Markup {
  return html`<span data-no-tr>${address && html`${address}<br>`}${place || region || '—'}</span>`
}

function resumeCell({ resume_url }: Application): Markup {
  return resume_url ? html`<button type="button" class="mini" data-do="resume">View →</button>` : html`—`
}

/**
 * Everything but an approved application gets Approve, so a rejected one can be approved straight
 * from its row.
 */
function actionsCell({ state, full_name }: Application): Markup {
  return html`<div class="acts">${
    state === 'approved'
      ? html`<button type="button" class="mini" data-do="remind">✉ Remind KYC</button>`
      : html`<button type="button" class="mini" data-do="approve">Approve</button>`
  }
    ${actionsButton(full_name || 'this application')}</div>`
}

/** Whatever was decided can be decided anew. */
function offerMore(application: Application, button: HTMLElement): Promise<unknown> {
  const { id, full_name, state } = application
  // The sheet offers what the row doesn't. A new application gets View, Reviewing and Reject,
  // since Approve already stands in its row; one under review gets only View and Reject; an
  // approved one gets all four, because its row shows the reminder in place of Approve.
  return chooseAction(full_name || 'Application', [
    { label: '👁️ View / Print', run: () => showApplication(application) },
    state !== 'reviewing' && { label: '🔎 Reviewing', run: () => decide(id, 'reviewing') },
    state === 'approved' && { label: '✅ Approve', run: () => accept(id, button) },
    { label: '✕ Reject', run: () => reject(application), danger: true, apart: true },
  ])
}

/**
 * Only a null answer from the dialog stops the rejection; otherwise the result is that of decide.
 */
async function reject({ id, state }: Application): Promise<boolean> {
  const isPartner = state === 'approved'
  // Rejecting writes to the application alone, so an approved applicant keeps the partner account,
  // and the question has to say so.
  const note = isPartner ? 'They stay an affiliate until you suspend them in the affiliate roster.' : undefined
  const question = { title: 'Reject this application?', note, okText: 'Reject', danger: true }
  return (await openDialog(question)) !== null && decide(id, 'rejected')
}

async function askToConfirm(id: string, button: HTMLElement): Promise<void> {
  const call = () => callFunction('partner-email', { type: 'confirm', application_id: id })
  const { answer, failure } = await saying(button, 'Sending…', call)
  // Covers two failures: no answer, where failure holds the reason, and an answer that isn't ok
  // and brings its own error. The answer's own error is shown first if there is one.
  if (!answer?.ok) {
    const isMissing = /function was not found/i.test(failure ?? '')
    const remedy = isMissing ? '\n\n(The partner-email Edge Function must be deployed first.)' : ''
    return toast(`Couldn't send confirmation email: ${answer?.error || failure || 'unknown'}${remedy}`)
  }
  // Set only after a success, and the button stays disabled, so a second click on it can't send
  // another mail.
  button.textContent = 'Sent ✓'
  ;(button as HTMLButtonElement).disabled = true
}

/**
 * Answers true only if the status was written. After an error nothing is logged or mailed.
 */
async function decide(id: string, status: 'reviewing' | 'rejected'): Promise<boolean> {
  const { error } = await supa.from('affiliate_applications').update({ status }).eq('id', id)
  if (error) {
    toast(`Couldn't update: ${explain(error.message)}`)
    return false
  }
  // Not awaited, so the answer doesn't wait for the audit entry.
  void logAdmin(`affiliate_${status}`, 'affiliate_application', id)
  // The decision stands, whether or not the applicant hears of it.
  void callFunction('partner-email', { type: 'status', application_id: id, status })
  return true
}

/**
 * Serves both the row's button and the sheet of an approved application. False means that the
 * question was declined; true means only that it was confirmed, so don't read it as a successful
 * approval.
 */
async function accept(id: string, button: HTMLElement): Promise<boolean> {
  const note = 'This creates their partner login account and emails them their sign-in details.'
  if (!(await openDialog({ title: 'Approve this applicant?', note, okText: 'Approve' }))) return false
  const made = await approve('partner-email', id, button)
  // The log entry needs the partner code that approve brings back, and is skipped when nothing
  // came back.
  if (made) void logAdmin('affiliate_approved', 'affiliate_application', id, made.code)
  return true
}
