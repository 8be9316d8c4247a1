/*
 * Shows the operator a table of workers across employers, and a form to invite more.
 * `startWorkers` fills the two menus, ties the form to `invite` and leaves the opening of the
 * table to `lazyView`. Inviting and withdrawing both write to `worker_invites` and then load the
 * table again, so rows aren't edited on the page itself.
 */
import { LEVELS } from '../../business/constants'
import { saveInvitation } from '../../business/invitations'
import { sendInviteEmail } from '../../business/messages'
import { rateOf } from '../../business/pay'
import { supa } from '../../core/client'
import { put, textIn } from '../../core/controls'
import { openDialog } from '../../core/dialog'
import { whyUnsaved } from '../../core/failure'
import { hasChanged } from '../../core/has-changed'
import { draw, html, type Markup, mailAddress } from '../../core/html'
import { stored } from '../../core/lists/portions'
import { table } from '../../core/lists/table'
import { hasGoodNumbers } from '../../core/number-fields'
import { $, say } from '../../core/page'
import { onSubmit } from '../../core/submit'
import { lazyView } from '../../core/views'
import { type Account, offerAccounts } from '../accounts'

/**
 * A row is either an active worker or an open invitation. For an invitation `name` holds the
 * invited email address, and `withdraw` relies on that.
 */
interface Worker {
  id: string
  name: string
  employer: string
  employer_name: string | null
  trade: string | null
  level: string | null
  pay_rate: number | null
  state: 'active' | 'invited'
}

const workers = table<Worker>({
  id: 'view-workers',
  ofRecord: true,
  body: 'aw-list',
  called: 'workers',
  source: stored('list_all_workers'),
  columns: [
    {
      head: 'Worker',
      text: ({ name }) => name,
      cell: ({ name }) => html`<b data-no-tr>${mailAddress(name)}</b>`,
      as: 'ac-title',
    },
    { head: 'Employer', text: ({ employer_name }) => employer_name, typed: true },
    { head: 'Trade', text: ({ trade }) => trade, as: 'ac-third' },
    { head: 'Level', text: ({ level }) => level, as: 'ac-third' },
    { head: 'Rate', meant: 'hours', text: rateOf, as: 'num ac-third' },
    { head: 'Status', text: ({ state }) => state, cell: statusCell },
  ],
  search: 'Search workers — name, employer, trade…',
  empty: 'No workers yet. Invite one above.',
  // Invited rows get the class name `past`, and the others get `false`.
  rowAs: ({ state }) => state === 'invited' && 'past',
  respond: { withdraw: (id, { rows }) => withdraw(rows.find((worker) => worker.id === id)!) },
})

/** Everybody who works in a crew, and the way to invite somebody for any business or for the platform itself. */
export function startWorkers(accounts: Account[]): void {
  // Admin accounts stand in the same menu as businesses, so a suffix tells them apart: an admin
  // called Ida is listed as “Ida (Wrenfold)”.
  const label = ({ name, role }: Account) => (role === 'admin' ? `${name} (Wrenfold)` : name)
  offerAccounts(
    'aw-employer',
    html`${accounts.map((account) => html`<option value="${account.id}">${label(account)}</option>`)}`,
  )
  draw($('aw-level'), html`${LEVELS.map((level) => html`<option>${level}</option>`)}`)
  onSubmit('aw-form', invite)
  lazyView('aw-list', () => workers.open(''))
}

/**
 * Only invited rows get the button. Its `data-do` value is the name of the handler under `respond`
 * in the table above, so the two have to be renamed together.
 */
function statusCell({ state }: Worker): Markup {
  if (state === 'active') return html`<span class="pill paid">active</span>`
  return html`<span class="pill unpaid">invited</span>
    <button type="button" class="mini danger" data-do="withdraw" title="Delete" aria-label="Delete"><i data-ic=trash></i></button>`
}

async function invite(form: HTMLFormElement): Promise<void> {
  say('aw-msg')
  // The browser's own checks come first and show the person what is wrong. Nothing is saved unless
  // `hasGoodNumbers` agrees as well.
  if (!form.reportValidity() || !hasGoodNumbers(form)) return
  const email = textIn('aw-email').trim()
  const employer = $<HTMLSelectElement>('aw-employer')!
  say('aw-msg', 'Saving…')
  // Fields left empty are stored as null. The rate is tested as text, so an entered “0” is kept as
  // the number 0 and only an empty field gives null.
  const invitation = {
    employer: employer.value,
    email,
    trade: textIn('aw-trade') || null,
    level: textIn('aw-level') || null,
    pay_rate: textIn('aw-rate') ? Number(textIn('aw-rate')) : null,
  }
  const { error, id } = await saveInvitation('worker_invites', invitation)
  if (error) return say('aw-msg', whyUnsaved('invitation', error), 'err')
  form.reset()
  // The reset also clears the choice of employer. It is put back from `invitation`, so that
  // several workers can be invited for one business in a row.
  put('aw-employer', invitation.employer)
  // Not awaited: the list loads while the email is on its way.
  void workers.load()
  // The invitation is saved by now, so an email that fails gives a warning rather than an error,
  // with the address the worker has to sign up with.
  const { ok } = await sendInviteEmail(id)
  const said = ok
    ? `Worker invited ✓ — emailed instructions to ${email}`
    : `Worker invited ✓, but the email didn't send — tell them to sign up at ${window.location.host}/app with ${email}`
  say('aw-msg', said, ok ? 'ok' : 'warn')
}

/**
 * Deletes by employer and email instead of by the row's id, with `name` standing for the email.
 * The table loads again only when `hasChanged` confirms the deletion.
 */
async function withdraw({ name, employer }: Worker): Promise<void> {
  const question = { title: 'Delete this pending invite?', note: name, okText: 'Delete', danger: true }
  if (!(await openDialog(question))) return
  const all = supa.from('worker_invites').delete().eq('employer', employer).eq('email', name).select('id')
  if (await hasChanged(all)) await workers.load()
}
