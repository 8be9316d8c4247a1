/*
 * Lists the verification papers that firms have submitted and lets an operator open, verify or
 * reject them. The cells put an action, and for papers also a column name, on their buttons;
 * respond reads these back and finds the row by its id. Both decisions go to review_agency_kyc
 * together with the time of the submission, and are logged only if it raised no error.
 */
import { logAdmin } from '../../business/audit'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { fmtDate } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { stored } from '../../core/lists/portions'
import { table } from '../../core/lists/table'
import { openStored } from '../../core/stored-file'
import { toast } from '../../core/toast'
import { lazyView } from '../../core/views'
import { askReason, decisionCell, remind } from '../checks'

/**
 * The id is that of the agency's user, as the decisions send it as p_agency_user. The time of
 * submission is not only shown but goes back with a decision, so it has to stay as it was read.
 */
interface Check {
  id: string
  firm_name: string
  email: string | null
  kyc_status: 'submitted' | 'verified' | 'rejected'
  kyc_notes: string | null
  kyc_submitted_at: string
  biz_doc_path: string | null
  proof_doc_path: string | null
  owner_id_path: string | null
  owner_photo_path: string | null
}

/**
 * The second entry is a column of Check. It travels through the page as data-paper and picks the
 * path when the button is pressed.
 */
const PAPERS = [
  ['Business', 'biz_doc_path'],
  ['Proof', 'proof_doc_path'],
  ['Owner ID', 'owner_id_path'],
  ['Photo', 'owner_photo_path'],
] as const

/** Long enough to look at a paper, too short to pass its address on. */
const THREE_MINUTES = 180

const checks = table<Check>({
  id: 'agency-kyc',
  ofRecord: true,
  body: 'agency-kyc-list',
  called: 'verifications',
  source: stored('admin_list_agency_kyc'),
  columns: [
    {
      head: 'Submitted',
      // Formatted for display only; the column is sorted by the raw kyc_submitted_at.
      text: ({ kyc_submitted_at }) => fmtDate(kyc_submitted_at),
      as: 'date',
      sort: 'kyc_submitted_at',
    },
    { head: 'Firm', text: ({ firm_name }) => firm_name, cell: firmCell, as: 'ac-title', sort: 'firm_name' },
    { head: 'Documents', cell: papersCell },
    { head: 'Status', text: ({ kyc_status }) => kyc_status, cell: decisionCell },
    { head: 'Actions', cell: actionsCell, as: 'num' },
  ],
  empty: 'No verification submissions yet.',
  respond: {
    async paper(id, { rows }, button) {
      const check = rows.find((row) => row.id === id)!
      // The cast checks nothing at run time: it holds because papersCell writes only the columns
      // of PAPERS into data-paper. A press on Owner ID, for example, yields owner_id_path.
      const path = check[button.dataset.paper as (typeof PAPERS)[number][1]]
      // A button is drawn for all four papers, whether or not there is a file, so a missing one is
      // only noticed here.
      if (!path) return toast('No file was provided for this item.')
      await openStored('agency-docs', path, "Couldn't open document:", THREE_MINUTES)
    },
    // The email can be null in this list, hence a message of its own for that case.
    remind: (id, { rows }, button) =>
      remind('agency-email', rows.find((row) => row.id === id)!.email, button, 'No email on file for this agency.'),
    verify: (id, { rows }) => verify(rows.find((row) => row.id === id)!),
    reject: (id, { rows }) => reject(rows.find((row) => row.id === id)!),
  },
})

/** Who the firms are, by the papers that they sent. */
export function startPapers(): void {
  lazyView('agency-kyc-list', () => checks.open(''))
}

function firmCell({ firm_name, email }: Check): Markup {
  return html`<span data-no-tr><b>${firm_name}</b><br><small>${email}</small></span>`
}

function papersCell({ kyc_status }: Check): Markup {
  // Papers can be opened only while a decision is due. Once the firm is verified or rejected, the
  // cell has no buttons.
  if (kyc_status !== 'submitted') return html`<span class="note">deleted</span>`
  return html`<div class="acts">${PAPERS.map(([label, column]) => html`<button type="button" class="mini" data-do="paper" data-paper="${column}">${label}</button>`)}</div>`
}

function actionsCell({ kyc_status }: Check): Markup {
  // A verified firm needs nothing more. The other two states share the reminder, but only a
  // submitted one can still be decided.
  if (kyc_status === 'verified')
    return html`<span><span class="pill paid">Verified<span class="pic"> ✓</span></span></span>`
  return html`<div class="acts">${
    kyc_status === 'submitted'
      ? html`<button type="button" class="mini" data-do="verify">Verify</button> <button type="button" class="mini danger" data-do="reject">Reject</button>`
      : html`<span class="pill draft">Rejected</span>`
  } <button type="button" class="mini" data-do="remind">✉ Remind</button></div>`
}

async function verify({ id, kyc_submitted_at }: Check): Promise<boolean> {
  const note = "They'll be cleared as verified, and their uploaded documents will be permanently deleted."
  if (!(await openDialog({ title: "Verify this agency's business?", note, okText: 'Continue' }))) return false
  // p_submitted tells the procedure which submission the operator had on the screen, in case the
  // firm has sent another since.
  const decision = { p_agency_user: id, p_status: 'verified', p_submitted: kyc_submitted_at }
  const { error } = await supa.rpc('review_agency_kyc', decision)
  if (error) toast(`Couldn't verify: ${explain(error.message)}`)
  else void logAdmin('agency_kyc_verified', 'agency', id)
  // Also reached after an error, which the toast has told; only a cancelled dialog gives false.
  return true
}

async function reject({ id, kyc_submitted_at }: Check): Promise<boolean> {
  // The second argument proposes a wording for the reason.
  const reason = await askReason('the agency', 'Documents were unclear — please re-submit clear copies.')
  // Stops on a cancelled dialog and on an empty reason alike, so no rejection is sent without
  // words in p_notes.
  if (!reason) return false
  const decision = { p_agency_user: id, p_status: 'rejected', p_notes: reason, p_submitted: kyc_submitted_at }
  const { error } = await supa.rpc('review_agency_kyc', decision)
  if (error) toast(`Couldn't reject: ${explain(error.message)}`)
  else void logAdmin('agency_kyc_rejected', 'agency', id, reason)
  return true
}
