/*
 * Lists the people who run the platform and lets them be invited, promoted and removed. Drawing
 * the list also offers the clients anew, so a change ends with operators.load, which brings both
 * up to date. Promoting and removing write to the profile directly and tell by the rows that come
 * back whether anything changed; an invitation goes through a function of the backend. Successful
 * changes are noted with logAdmin, and nobody waits for that.
 */
import { logAdmin } from '../../business/audit'
import { offerChoices } from '../../core/choices'
import { supa } from '../../core/client'
import { put, textIn } from '../../core/controls'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { callFunction } from '../../core/functions'
import { draw, html, type Markup } from '../../core/html'
import { stored } from '../../core/lists/portions'
import { $, say } from '../../core/page'
import { onSubmit } from '../../core/submit'
import { toast } from '../../core/toast'
import { view } from '../../core/view'
import { lazyView } from '../../core/views'
import { startLoginReset } from '../accounts/reset'
import { startConfirmation } from './confirmation'

interface Operator {
  id: string
  name: string
  role: 'worker_admin' | 'admin' | 'super_admin'
}

const ROLES = { worker_admin: 'Support admin', admin: 'Admin', super_admin: 'Super admin' }

const operators = view<Operator[]>({
  id: 'superadmin-card',
  ofRecord: true,
  unread: 'The admins could not be loaded.',
  async read() {
    const { data, error } = await supa.rpc('list_operators')
    // A failed call comes back as a value and does not throw by itself. Without this line draw
    // would be given null.
    if (error) throw new Error(error.message)
    // The cast checks nothing: a role that is missing from ROLES would have no name to show in its
    // row.
    return data as unknown as Operator[]
  },
  // The choices are not waited for. If they cannot be read, the rows stay, and the failure goes to
  // the browser's console.
  draw(all) {
    draw($('admins-list'), html`${all.map(row)}`)
    // Who is no admin any more can be chosen again, and the other way round.
    offerClients().catch(console.warn)
  },
  blank: () => $('admins-list')!.replaceChildren(),
  respond: { remove },
})

/** The people who run the platform, and the ways to get another of them in. */
export function startAdmins(): void {
  onSubmit('admin-invite-form', invite)
  onSubmit('admin-add-form', promote)
  startLoginReset()
  startConfirmation()
  lazyView('admins-list', () => operators.open(''))
}

function row({ id, name, role }: Operator): Markup {
  // A dash takes the place of the button for a super admin, whom remove would not change anyway,
  // and for the account in window.__auditActor.
  const isKept = role === 'super_admin' || id === window.__auditActor
  return html`<tr data-id="${id}">
    <td class="ac-title" data-no-tr><b>${name}</b></td>
    <td data-label="Role"><span class="pill plain">${ROLES[role]}</span></td>
    <td><div class="acts">${isKept ? html`<span class="muted">—</span>` : html`<button type="button" class="mini danger" data-do="remove">Remove</button>`}</div></td></tr>`
}

interface Client {
  id: string
  name: string
  business: string | null
  email: string | null
}

/** Whoever owns a business and signs in can become an admin. */
function offerClients(): Promise<void> {
  // One reader serves both uses below: by search for the list of choices, and by id for the name
  // of a single client.
  const clients = stored<Client>('list_promotable')
  return offerChoices($<HTMLSelectElement>('admin-add-select'), {
    label: 'Clients',
    none: 'Choose a client…',
    async find(search, most) {
      const { rows } = await clients('', { search, most })
      return rows.map(({ id, name, business, email }) => ({ id, name, facts: [business, email] }))
    },
    // Whoever cannot be promoted any more gives no row, and so null.
    nameOf: async (id) => (await clients('', { id, most: 1 })).rows[0]?.name ?? null,
  })
}

async function promote(): Promise<void> {
  const id = textIn('admin-add-select')
  const role = textIn('admin-add-role') || 'worker_admin'
  if (!id) return say('admin-add-msg', 'Choose a client to promote.', 'err')
  // An empty role has become worker_admin above. This check also narrows the type, and it keeps
  // super_admin from being given by this form.
  if (role !== 'admin' && role !== 'worker_admin') return say('admin-add-msg', 'Pick a valid role.', 'err')
  // The condition on the role guards against an old page: if somebody else has changed the account
  // meanwhile, no row matches and their change stays. That is no error for the database, so the
  // ids are asked back, and an empty list tells that nothing was written.
  const clients = supa.from('profiles').update({ role }).eq('id', id).eq('role', 'client')
  const { data, error } = await clients.select('id')
  if (error) return say('admin-add-msg', explain(error.message), 'err')
  if (!data.length) return say('admin-add-msg', 'This account isn’t a client any more. Reload to see who is.', 'err')
  say('admin-add-msg', `Promoted to ${ROLES[role].toLowerCase()} ✓`, 'ok')
  void logAdmin(`promote_${role}`, 'admin', id)
  put('admin-add-select', '')
  await operators.load()
}

async function invite(): Promise<void> {
  const email = textIn('admin-invite-email').trim()
  const name = textIn('admin-invite-name').trim()
  if (!email) return say('admin-invite-msg', 'Enter an email.', 'err')
  say('admin-invite-msg', 'Sending invite…')
  const { answer, failure } = await callFunction('invite-admin', { email, name })
  // failure is about the call, answer.error is what the function itself says. The words of the
  // function go first when both are there.
  if (failure || !answer || answer.error) {
    return say('admin-invite-msg', answer?.error || failure || 'Invite failed.', 'err')
  }
  // Only an explicit false means that there was an account already. An answer without invited is
  // reported as a sent invite.
  const done =
    answer.invited === false
      ? "That user already existed — they're now an admin ✓"
      : "Invite sent ✓ — they'll get an email to set a password."
  say('admin-invite-msg', done, 'ok')
  void logAdmin('invite_admin', 'admin', answer.user_id, email)
  // Emptied only after a success, so that a refused address is still there to be corrected.
  $<HTMLFormElement>('admin-invite-form')!.reset()
  await operators.load()
}

async function remove(id: string): Promise<void> {
  const title = 'Remove admin access for this user?'
  const note = 'They become a regular client account.'
  if (!(await openDialog({ title, note, okText: 'Remove', danger: true }))) return
  // Bound to the two roles that can be taken away, so the row of a super admin never matches. If
  // the access was gone already, nothing is logged, but the list is read again and shows how
  // things stand.
  const admins = supa.from('profiles').update({ role: 'client' }).eq('id', id).in('role', ['admin', 'worker_admin'])
  const { data, error } = await admins.select('id')
  if (error) return void toast(`Couldn't update: ${explain(error.message)}`)
  if (data.length) void logAdmin('remove_admin', 'admin', id)
  await operators.load()
}
