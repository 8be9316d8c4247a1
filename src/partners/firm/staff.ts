/*
 * Lists the people of the firm, invites and removes them, and sets which clients each may open.
 * `team` reads members and clients together and draws a row per member; `chosenFor` holds the one
 * member whose row of tick boxes is open, so it outlives a redraw. `save` compares those boxes
 * with how they were drawn and sends the resulting list of clients. An invitation takes two steps,
 * first adding the person and then mailing them, and the second can fail while the first stands.
 */
import { invitationAdvice, invitationPill } from '../../business/invitations'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { callFunction } from '../../core/functions'
import { draw, html, type Markup } from '../../core/html'
import { $, say } from '../../core/page'
import { onSubmit } from '../../core/submit'
import { toast } from '../../core/toast'
import { view } from '../../core/view'
import { lazyView } from '../../core/views'
import { entered } from '../../shell/sign-in/fields'
import { type Client, nameOf, readClients } from './clients'

interface Member {
  id: string
  email: string
  role: string
  client_ids: string[]
  status: string
}

interface Team {
  members: Member[]
  clients: Client[]
}

const ROLES = new Map([
  ['manager', 'Account Manager'],
  ['bookkeeper', 'Bookkeeper'],
  ['viewer', 'Viewer'],
])

/** Whose clients are being chosen: the row stays open when the list is drawn again. */
let chosenFor = ''

const team = view<Team>({
  id: 'view-staff',
  ofRecord: true,
  // Without the clients nothing could be assigned but their absence.
  unread: 'Your team could not be loaded.',
  async read() {
    const [members, clients] = await Promise.all([readMembers(), readClients()])
    // Only clients marked `own` are offered for assignment. A member may still hold the id of
    // another one, which `row` then can't find by name.
    return { members, clients: clients.filter(({ own }) => own) }
  },
  draw({ members, clients }) {
    const none = html`<tr><td colspan="5">No team members yet — invite your first above.</td></tr>`
    draw($('ag-staff-list'), members.length ? html`${members.map((member) => row(member, clients))}` : none)
  },
  blank: () => $('ag-staff-list')!.replaceChildren(),
  respond: {
    assign(id) {
      // Pressing the button of the open member closes the choice, and pressing another member's
      // moves it there. No data is read for this, only drawn again.
      chosenFor = chosenFor === id ? '' : id
      team.redraw()
    },
    save: (id) => save(id),
    async invite(id) {
      const failure = await mailInvitation(id)
      toast(failure ? `Couldn't send: ${failure}` : 'Invitation sent ✓')
      return true
    },
    async remove(id) {
      const note = "They'll lose access to the console."
      // Nothing is sent unless the dialog is confirmed; a cancelled one leaves without an answer.
      if (!(await openDialog({ title: 'Remove this team member?', note, okText: 'Remove', danger: true }))) return
      const { error } = await supa.rpc('remove_agency_staff', { p_staff_id: id })
      if (error) toast(`Couldn't remove: ${explain(error.message)}`)
      return true
    },
  },
})

/** The people of the firm, and whose books each of them may open. */
export function startStaff(): void {
  lazyView('ag-staff-list', () => team.open(''))
  onSubmit('ag-staff-form', invite)
}

/**
 * Throws on failure instead of giving an empty list. `save` builds on this answer, and with an
 * empty one it would send only the ticks just changed and drop the member's other clients.
 */
async function readMembers(): Promise<Member[]> {
  const { data, error } = await supa.rpc('my_agency_staff')
  if (error) throw new Error(error.message)
  return data as Member[]
}

function row(member: Member, clients: Client[]): Markup {
  const { id, email, role, client_ids, status } = member
  const names = client_ids.map((client) => {
    const known = clients.find(({ client_id }) => client_id === client)
    // A client that isn't in the list shows the first eight characters of its id, so "3f2a91c4-77"
    // reads "3f2a91c4" and the assignment stays visible.
    return known ? nameOf(known) : client.slice(0, 8)
  })
  const chips = names.length
    ? html`<span class="pills" data-no-tr>${names.map((name) => html`<span class="pill plain">${name}</span>`)}</span>`
    : html`<span class="note">none</span>`
  // Managers are shown as having all clients and get neither the button nor the row of boxes, even
  // if `chosenFor` names them.
  const isOpen = chosenFor === id
  const choice = html`${chips} <button type="button" class="mini" data-do="assign" aria-expanded="${isOpen}">Assign ▾</button>`
  return html`<tr data-id="${id}">
    <td class="ac-title"><div><b data-no-tr>${email || '—'}</b>${invitationAdvice(status)}</div></td>
    <td data-label="Role">${ROLES.get(role) ?? role}</td>
    <td data-label="Clients"><div>${role === 'manager' ? html`<span class="note">All clients</span>` : choice}</div></td>
    <td data-label="Status"><span>${status === 'active' ? html`<span class="pill paid">active</span>` : invitationPill(status)}</span></td>
    <td><div class="acts">${status !== 'active' && html`<button type="button" class="mini" data-do="invite">Send invite</button>`}
      <button type="button" class="mini danger" data-do="remove">Remove</button></div></td></tr>
  ${isOpen && role !== 'manager' && choiceRow(member, clients)}`
}

function choiceRow({ id, email, client_ids }: Member, clients: Client[]): Markup {
  const ticks = clients.map(
    (client) =>
      html`<label class="tick"><input type="checkbox" value="${client.client_id}"${client_ids.includes(client.client_id) && html` checked`}> <span data-no-tr>${nameOf(client)}</span></label>`,
  )
  // `save` finds the boxes by this id, which stays unique because `chosenFor` opens one member at
  // a time. The row repeats the member's `data-id` since its button stands outside the member's
  // own row.
  return html`<tr data-id="${id}" id="ag-choice"><td colspan="5"><fieldset class="grid pairs" style="--cols:3"><legend>Clients <b data-no-tr>${email}</b> can open:</legend>
    ${ticks.length ? ticks : html`<p class="note">No clients yet.</p>`}</fieldset>
    <button type="button" class="btn quiet" data-do="save">Save assignments</button></td></tr>`
}

/**
 * Sends the whole list of clients, made from what is stored now plus the changes on screen. Say A
 * was ticked when drawn, and C has been assigned elsewhere since. Unticking A and ticking B gives
 * the changes A and B; of the stored A and C only C is left untouched, so C and B are sent.
 */
async function save(id: string): Promise<boolean> {
  const boxes = [...document.querySelectorAll<HTMLInputElement>('#ag-choice input')]
  // `defaultChecked` is the state that the box was drawn with, so a box ticked and unticked again
  // isn't a change.
  const changed = boxes.filter(({ checked, defaultChecked }) => checked !== defaultChecked)
  // The others stay as they are by now.
  const { client_ids } = (await readMembers()).find((member) => member.id === id) ?? { client_ids: [] }
  const others = client_ids.filter((client) => !changed.some(({ value }) => value === client))
  const { error } = await supa.rpc('set_staff_clients', {
    p_staff_id: id,
    p_client_ids: [...others, ...changed.flatMap(({ checked, value }) => (checked ? value : []))],
  })
  if (error) {
    toast(`Couldn't save: ${explain(error.message)}`)
    // `chosenFor` is kept, so the choice stays open after a failure.
    return false
  }
  chosenFor = ''
  return true
}

async function invite(): Promise<void> {
  const email = entered('ag-staff-email')
  if (!email) return say('ag-staff-msg', 'Enter an email.', 'err')
  say('ag-staff-msg', 'Inviting…')
  const role = $<HTMLSelectElement>('ag-staff-role')!.value
  const { data, error } = await supa.rpc('invite_agency_staff', { p_email: email, p_role: role })
  const answer = data as { ok: boolean; staff_id?: string; error?: string } | null
  // A failed call leaves no answer and lands here as well as a refusal does. The answer's own
  // words come first, then the explained error, then a fixed sentence.
  if (!answer?.ok) {
    return say('ag-staff-msg', answer?.error || (error && explain(error.message)) || "Couldn't invite.", 'err')
  }
  // From here on the person belongs to the team, whatever becomes of the mail. If it fails, the
  // address stays in the field, and the list is loaded in both cases so that the new member shows
  // up.
  const failure = await mailInvitation(answer.staff_id!)
  if (failure) say('ag-staff-msg', `Added to your team, but the invite email failed: ${failure}`, 'err')
  else {
    say('ag-staff-msg', `✓ Invited ${email} — a sign-in email was sent.`, 'ok')
    $<HTMLInputElement>('ag-staff-email')!.value = ''
  }
  await team.load()
}

/** Answers why it wasn't sent, or nothing. */
async function mailInvitation(staff_id: string): Promise<string | null> {
  const { answer, failure } = await callFunction('agency-email', { type: 'staff_invite', staff_id })
  // An explicit `ok: false` is a failure even when the call itself went through, and without a
  // reason it gives "please try again." Otherwise the call's own `failure` is the answer.
  return answer?.ok === false ? answer.error || 'please try again.' : failure
}
