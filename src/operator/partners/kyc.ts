/*
 * Lets the operator look at the identity documents of partners and then verify or reject them.
 * Document buttons carry their storage path, and opening one gives access for a short time only.
 * Both decisions go through the same database function, which also gets the submission time of the
 * row on screen. Only if it accepts are the audit log written and the partner mailed.
 */
import { logAdmin } from '../../business/audit'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { fmtDate } from '../../core/format'
import { callFunction } from '../../core/functions'
import { html, type Markup, mailAddress } from '../../core/html'
import { stored } from '../../core/lists/portions'
import { table } from '../../core/lists/table'
import { openStored } from '../../core/stored-file'
import { toast } from '../../core/toast'
import { lazyView } from '../../core/views'
import { askReason, decisionCell, remind } from '../checks'
import { waiting } from './waiting'

interface Check {
  id: string
  affiliate_code: string
  email: string | null
  /**
   * Decides what a row offers: documents and both decisions exist only while it is 'submitted'.
   */
  kyc_status: 'submitted' | 'verified' | 'rejected'
  kyc_notes: string | null
  /**
   * Goes back to the server with the decision, which is refused if the partner has sent other
   * documents since this row was loaded.
   */
  kyc_submitted_at: string
  kyc_legal_name: string | null
  kyc_dob: string | null
  kyc_country: string | null
  kyc_id1_type: string | null
  kyc_id1_path: string | null
  kyc_id2_type: string | null
  kyc_id2_path: string | null
  kyc_video_path: string | null
}

/** Long enough to look at a document, too short to pass its address on. */
const TWO_MINUTES = 120

const checks = table<Check>({
  id: 'kyc',
  ofRecord: true,
  body: 'kyc-list',
  called: 'identity checks',
  source: stored('admin_list_affiliate_kyc'),
  columns: [
    {
      head: 'Submitted',
      text: ({ kyc_submitted_at }) => fmtDate(kyc_submitted_at),
      as: 'date',
      sort: 'kyc_submitted_at',
    },
    {
      head: 'Partner',
      text: ({ affiliate_code }) => affiliate_code,
      cell: ({ affiliate_code, email }) =>
        html`<span data-no-tr><b>${affiliate_code}</b><small>${mailAddress(email)}</small></span>`,
      as: 'ac-title',
      sort: 'affiliate_code',
    },
    {
      head: 'Legal name / DOB',
      // The filter drops a missing birth date together with its separator, so a row without one
      // shows the name alone; a missing name still leaves its dash.
      text: ({ kyc_legal_name, kyc_dob }) =>
        [kyc_legal_name || '—', kyc_dob && fmtDate(kyc_dob)].filter(Boolean).join(' · '),
      cell: ({ kyc_legal_name, kyc_dob }) =>
        html`<span data-no-tr>${kyc_legal_name || '—'}${kyc_dob && html` <span class="muted">· ${fmtDate(kyc_dob)}</span>`}</span>`,
    },
    { head: 'Country', text: ({ kyc_country }) => kyc_country },
    { head: 'Documents', cell: documentsCell },
    { head: 'Status', text: ({ kyc_status }) => kyc_status, cell: decisionCell },
    { head: 'Actions', cell: actionsCell, as: 'num' },
  ],
  search: 'Search checks — code, name, email…',
  empty: 'No KYC submissions yet.',
  // Each decision takes one check off those that wait, so waiting loads again.
  changed: () => waiting.load(),
  respond: {
    async document(_id, _all, button) {
      // The path comes from the clicked button, since the row id alone can't tell which of the
      // three documents is meant.
      const { path } = button.dataset
      // Answers a click on a document that the partner never provided, because its button is drawn
      // all the same.
      if (!path) return toast('No file was provided for this item.')
      await openStored('kyc-docs', path, "Couldn't open document:", TWO_MINUTES)
    },
    // The email may be null here, so remind also gets the words for that case.
    remind: (id, { rows }, button) =>
      remind('partner-email', rows.find((row) => row.id === id)!.email, button, 'No email on file for this partner.'),
    approve: (id, { rows }) => approve(rows.find((row) => row.id === id)!),
    reject: (id, { rows }) => reject(rows.find((row) => row.id === id)!),
  },
})

/** Who the partners are, by the documents that they sent. */
export function startChecks(): void {
  lazyView('kyc-list', () => checks.open(''))
}

/**
 * Once decided, the files are gone from storage, so buttons would lead nowhere and a note takes
 * their place. An ID without a type is labelled by its number.
 */
function documentsCell(check: Check): Markup {
  if (check.kyc_status !== 'submitted') return html`<span class="note">deleted</span>`
  const documents = [
    [check.kyc_id1_type || 'ID 1', check.kyc_id1_path],
    [check.kyc_id2_type || 'ID 2', check.kyc_id2_path],
    ['▶ Video', check.kyc_video_path],
  ]
  return html`<div class="acts">${documents.map(([label, path]) => html`<button type="button" class="mini" data-do="document" data-path="${path}">${label}</button>`)}</div>`
}

/**
 * A verified partner needs nothing more. A rejected one can't be decided again until new documents
 * arrive, but can be reminded to send them.
 */
function actionsCell({ kyc_status }: Check): Markup {
  if (kyc_status === 'verified')
    return html`<span><span class="pill paid">Verified<span class="pic"> ✓</span></span></span>`
  return html`<div class="acts">${
    kyc_status === 'submitted'
      ? html`<button type="button" class="mini" data-do="approve">Approve</button> <button type="button" class="mini danger" data-do="reject">Reject</button>`
      : html`<span class="pill draft">Rejected</span>`
  } <button type="button" class="mini" data-do="remind">✉ Remind</button></div>`
}

/**
 * The dialog's button says Delete because verifying also removes the documents, which can't be
 * undone. False comes back only when the operator declines; a refusal by the database shows a
 * toast and still ends in true.
 */
async function approve({ id, email, kyc_submitted_at }: Check): Promise<boolean> {
  const title = "Approve this partner's identity?"
  const note = "They'll be cleared to earn payouts, and their uploaded documents will be permanently deleted."
  if (!(await openDialog({ title, note, okText: 'Delete', danger: true }))) return false
  // p_submitted ties the decision to the documents that this row stood for.
  const decision = { p_affiliate_id: id, p_status: 'verified', p_submitted: kyc_submitted_at }
  const { error } = await supa.rpc('review_affiliate_kyc', decision)
  if (error) toast(`Couldn't approve: ${explain(error.message)}`)
  else {
    void logAdmin('kyc_verified', 'affiliate_profile', id)
    // Awaited, unlike the log entry, so the handler isn't finished until the mail request is
    // answered.
    await tellPartner(email, 'verified')
  }
  return true
}

/**
 * One reason serves three ends: it is stored as the notes, written to the audit log and mailed to
 * the partner. The usual sentence is handed to askReason along with the addressee.
 */
async function reject({ id, email, kyc_submitted_at }: Check): Promise<boolean> {
  const usual = 'Documents were unclear — please re-submit clear photos of both IDs and the face video.'
  const reason = await askReason('the partner', usual)
  // Without a reason nothing is decided, so a rejection always tells the partner why.
  if (!reason) return false
  const decision = { p_affiliate_id: id, p_status: 'rejected', p_notes: reason, p_submitted: kyc_submitted_at }
  const { error } = await supa.rpc('review_affiliate_kyc', decision)
  if (error) toast(`Couldn't reject: ${explain(error.message)}`)
  else {
    void logAdmin('kyc_rejected', 'affiliate_profile', id, reason)
    await tellPartner(email, 'rejected', reason)
  }
  return true
}

/** The decision stands, whether or not the partner hears of it. */
async function tellPartner(email: string | null, kyc_status: string, reason?: string): Promise<void> {
  // A partner without an email is passed over silently; the decision was already stored by then.
  if (email) await callFunction('partner-email', { type: 'kyc_status', email, kyc_status, reason })
}
