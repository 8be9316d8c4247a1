/*
 * Shows the people who work in a business's office and those invited to it as rows of one table,
 * and lets the user invite somebody, switch a person on or off, or cancel an invitation. Opening
 * the view reads both lists together and draws them. Each row carries its record's id and each
 * button a data-do word that matches a handler under respond, which finds the record again in what
 * was read. The form takes its own path: it saves the invitation first, then reloads the list and
 * sends the mail, because the mail needs the id of the saved row.
 */
import { invitationAdvice, invitationPill, saveInvitation } from '../../business/invitations'
import { officeInvitation, sendInviteEmail } from '../../business/messages'
import { people } from '../../business/people/people'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { whyUnsaved } from '../../core/failure'
import { hasChanged } from '../../core/has-changed'
import { draw, html, type Markup } from '../../core/html'
import { publish, WF } from '../../core/namespace'
import { $, say } from '../../core/page'
import type { Database } from '../../core/tables'
import { view } from '../../core/view'
import { emailProblem } from '../../shell/account/facts'

type Tables = Database['public']['Tables']
type Person = Pick<Tables['profiles']['Row'], 'id' | 'full_name' | 'staff_role' | 'active'>
type Invitation = Pick<Tables['staff_invites']['Row'], 'id' | 'email' | 'staff_role' | 'answer'>

interface Office {
  people: Person[]
  invitations: Invitation[]
}

declare module '../../core/namespace' {
  interface Namespace {
    initUsers?: typeof initUsers
  }
}

/**
 * Only these two roles have a name of their own; roleOf shows every other value, null included, as
 * Staff.
 */
const ROLES = new Map([
  ['bookkeeper', 'Bookkeeper'],
  ['admin', 'Admin'],
])

/**
 * Only an explicit false refuses. It is a function so that WF.perm is looked at on each read and
 * not once when the module loads.
 */
const mayManage = () => WF.perm?.canManageUsers !== false

/** Who signs in to the business's office, and who is invited to. */
const users = view<Office | null>({
  id: 's-users',
  unread: 'Your office users could not be loaded.',
  // Null stands for "may not manage" and differs from an office with two empty lists: draw hides
  // the invite form for null, while an empty office keeps it and gets the hint to invite somebody.
  read: async (business) => (mayManage() ? readOffice(business) : null),
  draw(office) {
    $('users-invite-wrap')!.hidden = !office
    draw($('users-list'), office ? rows(office) : note('Only the account owner can manage users.'))
  },
  blank: () => draw($('users-list'), note('—')),
  respond: {
    // The office can't be null in these handlers, as their buttons exist only in rows drawn from
    // an office. The id is the row's data-id, so toggle searches the people and cancel the
    // invitations.
    toggle: (id, office) => setActive(office!.people.find((person) => person.id === id)!),
    cancel: (id, office) => cancel(office!.invitations.find((invitation) => invitation.id === id)!),
  },
  wire() {
    const form = $<HTMLFormElement>('users-form')!
    form.addEventListener('submit', (event) => {
      event.preventDefault()
      busy(form.querySelector('.btn'), () => invite(form))
    })
  },
})

const initUsers = ({ id }: { id: string }) => users.open(id)

async function readOffice(business: string): Promise<Office> {
  // Neither query depends on the other, so they run side by side. The results come back in the
  // order of the array, whichever finishes first.
  const [office, invitations] = await Promise.all([
    people.all(business, ['id', 'full_name', 'staff_role', 'active'], { role: 'staff' }),
    supa
      .from('staff_invites')
      .select('id, email, staff_role, answer')
      .eq('employer', business)
      .order('created_at', { ascending: false }),
  ])
  // The client reports a failed query in its result instead of throwing. Without this line a
  // failure would go on as if it were a list.
  if (invitations.error) throw new Error(invitations.error.message)
  return { people: office, invitations: invitations.data }
}

function rows({ people, invitations }: Office): Markup {
  if (!people.length && !invitations.length) return note('No team users yet. Invite one below.')
  return html`${people.map(personRow)}${invitations.map(invitationRow)}`
}

/**
 * The four columns are name, role, state and buttons; a note spans them all, so a change to the
 * columns of the rows must change this number too.
 */
const note = (text: string) => html`<tr><td colspan="4">${text}</td></tr>`
const roleOf = (role: string | null) => ROLES.get(role ?? '') ?? 'Staff'

/**
 * The button names what a click will do, the pill what is true now: an active person shows
 * "active" beside "Deactivate".
 */
function personRow({ id, full_name, staff_role, active }: Person): Markup {
  return html`<tr data-id="${id}">
    <td class="ac-title"><b data-no-tr>${full_name || '—'}</b></td><td class="ac-lead">${roleOf(staff_role)}</td>
    <td><span class="pill ${active ? 'paid' : 'unpaid'}">${active ? 'active' : 'inactive'}</span></td>
    <td><div class="acts"><button type="button" class="mini" data-do="toggle">${active ? 'Deactivate' : 'Activate'}</button></div></td>
  </tr>`
}

function invitationRow({ id, email, staff_role, answer }: Invitation): Markup {
  return html`<tr data-id="${id}">
    <td class="ac-title"><div>${email}${invitationAdvice(answer)}</div></td><td class="ac-lead">${roleOf(staff_role)}</td><td>${invitationPill(answer)}</td>
    <td><div class="acts"><button type="button" class="mini danger" data-do="cancel" title="Delete" aria-label="Delete"><i data-ic=trash></i></button></div></td>
  </tr>`
}

/**
 * Writes the opposite of the state that was read, not of what is stored by now. Selecting the id
 * makes the update return the rows it touched, which is how one that matched no row can be told
 * from one that did.
 */
const setActive = ({ id, active }: Person) =>
  hasChanged(supa.from('profiles').update({ active: !active }).eq('id', id).select('id'))

async function cancel({ id, email }: Invitation): Promise<boolean> {
  const note = `The link that was sent to ${email} will no longer work.`
  // Answering no leaves the invitation untouched and returns false, the sign that nothing changed.
  if (!(await openDialog({ title: 'Cancel this invite?', note, okText: 'Continue', danger: true }))) return false
  return hasChanged(supa.from('staff_invites').delete().eq('id', id).select('id'))
}

/** The mail's link names the invitation: only by that does somebody join the office. */
async function invite(form: HTMLFormElement): Promise<void> {
  const { business } = users
  const email = $<HTMLInputElement>('users-email')!.value.trim()
  const role = $<HTMLSelectElement>('users-role')!.value || 'staff'
  say('users-msg', 'Inviting…')
  // Both checks come before anything is saved, and each replaces the "Inviting…" message, so it
  // doesn't stay on the page after an early return.
  if (!email) return say('users-msg', 'Enter an email.', 'err')
  if (emailProblem(email)) return say('users-msg', 'That isn’t an email address.', 'err')
  const { error, id } = await saveInvitation('staff_invites', { employer: business, email, staff_role: role })
  if (error) return say('users-msg', whyUnsaved('invitation', error), 'err')
  // The form is emptied only after the invitation was saved, so a failed attempt keeps what was
  // typed. The messages below use the copy in email, not the field.
  form.reset()
  // Not awaited: the new row may appear while the mail is still being sent.
  void users.load()
  // A mail that fails doesn't take back the invitation. The message then gives the link and the
  // address to pass on by hand, and still counts as a success.
  const { ok } = await sendInviteEmail(id)
  say(
    'users-msg',
    ok
      ? `Invited ✓ — emailed sign-up instructions to ${email}`
      : `Invited ✓, but the email didn't send — ask them to sign up at ${officeInvitation(id)} with ${email}`,
    'ok',
  )
}

publish({ initUsers })
