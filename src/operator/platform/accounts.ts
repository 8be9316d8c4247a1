/*
 * Lists the client accounts and carries out what an admin decides about them: approve, flag,
 * suspend or enable. A button in a row leads through respond to decide, which finds the account
 * and runs either a review at once or the menu of offerMore. Each action resolves to true only
 * when the change went through. That answer travels back through decide, which then has the
 * platform's figures loaded again.
 */
import { logAdmin } from '../../business/audit'
import { moneyIn } from '../../business/locale/countries'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { fmtDate, fmtMoment } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { stored } from '../../core/lists/portions'
import { table } from '../../core/lists/table'
import { actionsButton, chooseAction } from '../../core/sheet'
import { toast } from '../../core/toast'
import { changeAccount } from '../accounts'
import { door } from '../search/search'
import { home } from './home'
import { overview } from './overview'
import { workTypeName } from './work-type'

interface Account {
  id: string
  name: string
  role: string
  email: string | null
  created_at: string | null
  active: boolean
  review: 'pending' | 'flagged' | 'approved'
  reviewed_at: string | null
  industry_pack: string | null
  /** Who owns it beside their first business. */
  owner_name: string | null
  workers: number
  currency: string
  invoices: { last_at: string | null; billed: number; outstanding: number }
}

/**
 * Needs a key for each value of review, because statusCell looks the pill up without a fallback.
 */
const REVIEWS = {
  pending: html`<span class="pill draft"><span class="pic">🔎 </span>needs review</span>`,
  flagged: html`<span class="pill overdue"><span class="pic">⚑ </span>flagged</span>`,
  approved: html`<span class="pill paid" style="--bg:none">reviewed<span class="pic"> ✓</span></span>`,
}

/** Every business, with the decisions that its account may need. */
export const accounts = table<Account>({
  id: 'pl-accounts',
  ofRecord: true,
  body: 'pl-clients-list',
  called: 'client accounts',
  source: stored('list_platform_accounts'),
  begins: 25,
  columns: [
    { head: 'Client', text: ({ name }) => name, cell: clientCell, as: 'ac-title long', sort: 'name' },
    { head: 'Email', text: ({ email }) => email, cell: null },
    { head: 'Joined', text: ({ created_at }) => fmtDate(created_at), cell: null },
    {
      head: 'Work type',
      // Without a work type the null is passed on, and workTypeName isn't called.
      text: ({ industry_pack }) => industry_pack && workTypeName(industry_pack),
      cell: workTypeCell,
      as: 'ac-off',
    },
    { head: 'Invoiced', text: ({ currency, invoices }) => moneyIn(currency, invoices.billed), as: 'num ac-third' },
    {
      head: 'Outstanding',
      // Each account's sums are in its own currency, so amounts of different rows can't be
      // compared or added as they stand.
      text: ({ currency, invoices }) => moneyIn(currency, invoices.outstanding),
      as: 'num ac-third',
    },
    { head: 'Workers', text: ({ workers }) => String(workers), as: 'num ac-off' },
    { head: 'Status', text: ({ active, review }) => `${active ? 'active' : 'suspended'}, ${review}`, cell: statusCell },
    { head: '', cell: actionsCell },
  ],
  search: 'Search client accounts — business, owner, email…',
  chips: [
    { name: 'pending', label: '🔎 Needs review', states: ['pending', 'pending suspended'] },
    { name: 'flagged', label: 'Flagged', states: ['flagged', 'flagged suspended'] },
    {
      name: 'suspended',
      label: 'Suspended',
      states: ['pending', 'flagged', 'approved'].map((review) => `${review} suspended`),
    },
  ],
  empty: 'No client accounts yet.',
  // Suspension outweighs the review: a suspended account is "past" whatever its review says. An
  // active one gets the "flagged" style while its review is pending, and no style once it is
  // approved or flagged.
  rowAs: ({ active, review }) => (active ? review === 'pending' && 'flagged' : 'past'),
  respond: {
    // The key equals the data-do of the Approve button in actionsCell, and the same word goes to
    // the database as the new status.
    approved: (id, { rows }) => decide(rows, id, (account) => review(account, 'approved')),
    actions: (id, { rows }) => decide(rows, id, offerMore),
  },
})

function clientCell({ name, email, created_at, invoices, reviewed_at }: Account): Markup {
  // This text stands in the line that begins with the joining date, so it appears only when
  // created_at is known.
  const last = invoices.last_at ? `Last invoice ${fmtMoment(invoices.last_at)}` : 'No invoices yet'
  return html`<div><b data-no-tr>${name}</b>${email && html`<small data-no-tr>${email}</small>`}
    ${created_at && html`<small>Joined ${fmtMoment(created_at)} · ${last}</small>`}
    ${reviewed_at && html`<small>Reviewed ${fmtMoment(reviewed_at)}</small>`}</div>`
}

function workTypeCell({ industry_pack, owner_name }: Account): Markup {
  return html`<div>${industry_pack ? pictured(workTypeName(industry_pack)) : html`<span class="muted">—</span>`}
    ${owner_name && html`<small>＋ business of <span data-no-tr>${owner_name}</span></small>`}</div>`
}

function statusCell({ active, review }: Account): Markup {
  return html`<div><span class="pill ${active ? 'paid' : 'unpaid'}">${active ? 'active' : 'suspended'}</span> ${REVIEWS[review]}</div>`
}

/**
 * Only a pending account has Approve in the row itself. A flagged one can still be approved,
 * through the actions menu.
 */
function actionsCell({ id, name, review }: Account): Markup {
  return html`<div class="acts">${door(id, 'Open ↗')}
    ${review === 'pending' && html`<button type="button" class="mini" data-do="approved">Approve</button>`}
    ${actionsButton(name)}</div>`
}

/**
 * Offers only what would change something. An active client with a pending review gets Approve,
 * Flag and Suspend; once approved, Flag and Suspend remain. An account whose role isn't "client"
 * can be reviewed but neither suspended nor enabled here. Any outcome other than true, such as a
 * menu closed without a choice, counts as no change.
 */
function offerMore(account: Account): Promise<boolean> {
  const { name, role, active, review: now } = account
  const isClient = role === 'client'
  return chooseAction(name, [
    now !== 'approved' && { label: '✅ Approve', run: () => review(account, 'approved') },
    now !== 'flagged' && { label: '🚩 Flag', run: () => review(account, 'flagged') },
    isClient && !active && { label: '♻️ Enable', run: () => setActive(account, true) },
    isClient && active && { label: '🚫 Suspend', run: () => suspend(account), danger: true, apart: true },
  ]).then((changed) => changed === true)
}

/** The figures follow from what was decided. */
async function decide(rows: Account[], id: string, act: (account: Account) => Promise<boolean>): Promise<boolean> {
  const isDone = await act(rows.find((account) => account.id === id)!)
  // Both views hold figures of their own, which this table doesn't update. They load in the
  // background, so the row's answer doesn't wait for them, and nothing loads when the action
  // failed or was called off.
  if (isDone) for (const view of [overview, home]) void view.load()
  return isDone
}

/**
 * p_status also names the log entry: "approved" is logged as "review_approved". A refusal by the
 * database shows a toast, logs nothing and gives false.
 */
async function review({ id, name }: Account, p_status: string): Promise<boolean> {
  const { error } = await supa.rpc('set_account_review', { p_client: id, p_status })
  if (error) toast(`Couldn't update: ${explain(error.message)}`)
  else void logAdmin(`review_${p_status}`, 'client', id, name)
  return !error
}

/**
 * Asks first, since it locks the client out; a null answer gives false and changes nothing.
 * Enabling goes straight to setActive.
 */
async function suspend(account: Account): Promise<boolean> {
  const title = `Suspend ${account.name}? They won't be able to log in until you re‑enable them.`
  return (await openDialog({ title, okText: 'Continue', danger: true })) !== null && setActive(account, false)
}

/**
 * Writes to the log only after changeAccount reported success, so the log holds no suspension that
 * didn't happen.
 */
async function setActive({ id, name }: Account, active: boolean): Promise<boolean> {
  const isDone = await changeAccount(id, { active })
  if (isDone) void logAdmin(active ? 'enable_client' : 'suspend_client', 'client', id, name)
  return isDone
}
