/*
 * Lists the applications of firms and lets an operator look into them, mark them as under review,
 * approve or reject them. A button in a row reaches respond, which finds the row by its id; the
 * rarer steps wait behind a sheet of actions. Marking and rejecting go through decide, approving
 * through accept, and both write the audit log only after success. The same source feeds the table
 * and the badge, which counts what is still open.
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
import { setBadge } from '../../core/page'
import { actionsButton, chooseAction } from '../../core/sheet'
import { toast } from '../../core/toast'
import { lazyView } from '../../core/views'
import { approve, remind } from '../checks'
import { showApplication } from './dossier'

/**
 * One row of the list, also handed whole to the dossier. Pending and reviewing count as open,
 * approved and rejected as decided. The four paths point into storage and are null where there is
 * no paper.
 */
export interface Application {
  id: string
  created_at: string
  firm_name: string
  is_invited: boolean
  contact_name: string | null
  email: string
  email_confirmed: boolean
  phone: string | null
  website: string | null
  message: string | null
  location: string
  est_clients: number | null
  status: 'pending' | 'reviewing' | 'approved' | 'rejected'
  biz_doc_path: string | null
  proof_doc_path: string | null
  owner_id_path: string | null
  owner_photo_path: string | null
}

/**
 * Shared by the table and countWaiting, so that the list and the badge ask the same procedure.
 */
const source = stored<Application>('admin_list_agency_applications')

/** The firms that want to keep their clients' books here. */
export const applications = table<Application>({
  id: 'agency-apps',
  ofRecord: true,
  body: 'agency-apps-list',
  called: 'applications',
  source,
  begins: 10,
  columns: [
    { head: 'Applied', text: ({ created_at }) => fmtDate(created_at), as: 'date', sort: 'created_at' },
    { head: 'Firm', text: ({ firm_name }) => firm_name, cell: firmCell, as: 'ac-title', sort: 'firm_name' },
    { head: 'Contact', text: ({ email }) => email, cell: contactCell },
    { head: 'Location', text: ({ location }) => location || '—' },
    { head: 'Clients', text: ({ est_clients }) => est_clients?.toString(), as: 'num' },
    { head: 'Status', text: ({ status }) => status },
    { head: 'Actions', cell: actionsCell, as: 'num' },
  ],
  search: 'Search applications…',
  empty: 'No agency applications yet.',
  changed: countWaiting,
  respond: {
    // The ! relies on the button sitting in a row that is still among the loaded ones.
    actions: (id, { rows }) => offerMore(rows.find((row) => row.id === id)!),
    approve: (id, _all, button) => accept(id, button),
    // The reminder goes by the email address, not by the id of the application.
    remind: (id, { rows }, button) => remind('agency-email', rows.find((row) => row.id === id)!.email, button),
  },
})

export function startApplications(): void {
  // Runs at once and not with the list, so the badge has its number before anybody opens the view.
  // It needs no catch here, as countWaiting handles its own failures.
  void countWaiting()
  lazyView('agency-apps-list', () => applications.open(''))
}

async function countWaiting(): Promise<void> {
  try {
    // Asks for the counts with a limit of zero rows, since the badge has no use for the
    // applications themselves.
    const { counts } = await source('', { most: 0, counted: true })
    // Two pending and one reviewing show 3. A status without a count adds nothing, so an empty
    // list gives 0.
    setBadge('badge-agency', (counts?.pending ?? 0) + (counts?.reviewing ?? 0))
  } catch (error) {
    // What it said before stays.
    console.warn(error)
  }
}

function firmCell({ firm_name, is_invited }: Application): Markup {
  return html`<b data-no-tr>${firm_name}</b>${is_invited && html` <span class="pill sent">invited</span>`}`
}

function contactCell({ contact_name, email, email_confirmed }: Application): Markup {
  // The bare sign tells a screen reader little, so the same words serve as its title and its
  // label.
  const sign = email_confirmed ? '✓' : '•'
  const words = email_confirmed ? 'Email confirmed' : 'Email not confirmed yet'
  return html`<span data-no-tr>${contact_name || '—'}<br><small>${mailAddress(email)} <span title="${words}" aria-label="${words}">${sign}</span></small></span>`
}

function actionsCell({ status, firm_name }: Application): Markup {
  // Each status has its own buttons: none once rejected, only the reminder once approved. Pending
  // and reviewing fall through to Approve and the sheet.
  if (status === 'rejected') return html`<span><span class="pill draft">Rejected</span></span>`
  if (status === 'approved') {
    return html`<div class="acts"><span class="pill paid">Approved<span class="pic"> ✓</span></span> <button type="button" class="mini" data-do="remind">✉ Remind KYC</button></div>`
  }
  return html`<div class="acts"><button type="button" class="mini" data-do="approve">Approve</button>
    ${actionsButton(firm_name)}</div>`
}

function offerMore(application: Application): Promise<unknown> {
  const { id, firm_name, status } = application
  // Reviewing is left out once the application has that status; viewing and rejecting stay on
  // offer.
  return chooseAction(firm_name, [
    { label: '👁️ View', run: () => showApplication(application) },
    status !== 'reviewing' && { label: '🔎 Reviewing', run: () => decide(id, 'reviewing') },
    { label: '✕ Reject', run: () => reject(id), danger: true, apart: true },
  ])
}

async function reject(id: string): Promise<boolean> {
  const question = { title: 'Reject this agency application?', okText: 'Reject', danger: true }
  // A cancelled dialog answers null, which stops the chain before decide and gives false.
  return (await openDialog(question)) !== null && decide(id, 'rejected')
}

/**
 * Gives false if the procedure refuses, and then neither logs nor writes to the firm.
 */
async function decide(id: string, status: 'reviewing' | 'rejected'): Promise<boolean> {
  const { error } = await supa.rpc('set_agency_status', { p_id: id, p_status: status })
  if (error) {
    toast(`Couldn't update: ${explain(error.message)}`)
    return false
  }
  // The status becomes part of the logged action, as in agency_reviewing or agency_rejected.
  void logAdmin(`agency_${status}`, 'agency_application', id)
  // The decision stands, whether or not the firm hears of it.
  void callFunction('agency-email', { type: 'status', application_id: id, status })
  return true
}

/**
 * Approval takes another way than decide, because an account has to be made, too: the agency-email
 * function does it through approve. Only success is logged, but true is returned once the operator
 * has confirmed, whatever came of it.
 */
async function accept(id: string, button: HTMLElement): Promise<boolean> {
  const note = 'This creates their agent login account and emails them their sign-in details.'
  if (!(await openDialog({ title: 'Approve this agency?', note, okText: 'Approve' }))) return false
  const made = await approve('agency-email', id, button)
  if (made) void logAdmin('agency_approved', 'agency_application', id)
  return true
}
