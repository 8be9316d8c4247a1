/*
 * Shows the crew and the pending invitations in one table and acts on its rows. Each time the team
 * is drawn, people and invitations are turned into the same kind of row, and whether a row has a
 * person decides what its cells show and which action it offers. Buttons name their action, which
 * the team view answers with a sheet for a person or a question before an invitation is deleted.
 * Changes go to the database and the team is loaded again, so the table isn't patched by hand.
 */
import { CLIENT_IDS } from '../../business/constants'
import { invitationAdvice, invitationPill } from '../../business/invitations'
import { approvesTime, managesBusiness } from '../../business/managing'
import { byWorker, effHourly, hoursIn, rateOf } from '../../business/pay'
import { thisWeek } from '../../business/pay-period'
import { settingsOf } from '../../business/settings'
import { termsNow } from '../../business/terms'
import { editTimeCard } from '../../business/time-card'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { displayName } from '../../core/format'
import { hasChanged } from '../../core/has-changed'
import { html, type Markup, mailAddress, theirs } from '../../core/html'
import { formPage } from '../../core/lists/form-page'
import { heldTable } from '../../core/lists/held'
import { WF } from '../../core/namespace'
import { openSheet } from '../../core/sheet'
import { toast } from '../../core/toast'
import { element, load, manager, teamView } from '../manager'
import type { Invite, Person, Team } from '../team'
import { openWorkerDetails, wireDetails } from './details'
import { wireInvitation } from './invitation'
import { offerKnown, signsInElsewhere } from './known'
import { weekLoad, wstatus } from './standing'

/**
 * Optional, because the chat may not be there; the action sheet offers a message only when it is.
 */
declare module '../../core/namespace' {
  interface Namespace {
    openChatDM?: (person: string) => unknown
  }
}

/** Somebody of the crew, or somebody who was invited to it. */
interface Member extends Pick<Invite, 'id' | 'trade' | 'level' | 'pay_rate'>, Partial<Pick<Invite, 'answer'>> {
  /**
   * For an invitation this is the e-mail address.
   */
  name: string | null | undefined
  /**
   * Absent for somebody who was only invited.
   */
  person?: Person
  /** "$32.50/hr" as it is now. */
  rate: string
  /** How full the week is. */
  hours: number
}

const roster = heldTable<Member>({
  body: () => element('workers'),
  called: 'workers',
  columns: [
    { head: 'Worker', text: ({ name }) => name, cell: nameCell, sort: 'name' },
    { head: 'Trade', text: ({ trade }) => trade, as: 'ac-lead', sort: 'trade' },
    { head: 'Level', text: ({ level }) => level, as: 'ac-third', sort: 'level' },
    {
      head: 'Rate',
      meant: 'hours',
      // Sorting goes by pay_rate instead of this text, in which "$9/hr" would come after
      // "$32.50/hr".
      text: ({ rate }) => rate,
      cell: rateCell,
      as: 'num ac-third',
      sort: 'pay_rate',
    },
    { head: 'Status', text: ({ person }) => (person ? wstatus(person)[0] : 'invited'), cell: standingCell },
    { head: '', cell: actionsCell, as: 'ac-third' },
  ],
  search: 'Search…',
  empty: nobody,
  // Only archived people are marked; an invitation has no person and gets no class.
  rowAs: ({ person }) => person && !person.active && 'past',
})

/** The operator's form stands above the list, the business's opens by a button. */
function nobody(): Markup {
  if (manager.ids !== CLIENT_IDS) return html`No workers yet. Invite one above.`
  return html`No workers yet. Invite one below.<p class="acts"><button type="button" class="mini" data-do="invite">Invite worker</button></p>`
}

function rateCell({ rate }: Member): Markup {
  // "$32.50/hr" becomes "$32.50" and "hr", with a place to break the line before the slash. A text
  // without a slash has no second part and is shown whole.
  const [amount, time] = rate.split('/')
  return html`<span>${amount}${time && html`<wbr>/${time}`}</span>`
}

/** The people of the business, and those who were invited and haven't signed up yet. */
teamView<Team>({
  list: 'workers',
  read: (team) => team,
  draw: drawRoster,
  wire,
  respond: {
    // The names here are those in the data-do of the buttons. The id comes from a row drawn from
    // this same team, which is why the person is taken to be found.
    person: (id, { workers }) => _workerActionSheet(workers.find((person) => person.id === id)!),
    // Presses the button that wire puts into the search bar. The empty list draws its own button
    // only with CLIENT_IDS, the same case in which wire adds that one.
    invite: () => document.querySelector<HTMLElement>('#workers-list-searchbar .cat-add')!.click(),
    withdraw: (id, { invites }) => withdraw(invites.find((invite) => invite.id === id)!),
  },
})

function wire(): void {
  wireInvitation()
  wireDetails(offerToArchive)
  roster.mount()
  // From here on it concerns the business's own page alone, where the form becomes a page of its
  // own behind a button.
  if (manager.ids !== CLIENT_IDS) return
  const page = formPage({
    formId: manager.ids.inviteForm!,
    label: '+ Invite worker',
    backLabel: 'Back to list',
    btnClass: 'cat-add',
    btnStyle: '',
  })
  const bar = document.getElementById(`${element('workers')!.id}-searchbar`)
  // It takes the end of the line from the export.
  bar?.querySelector('.end')?.classList.remove('end')
  if (page) bar?.append(page.addBtn)
}

function drawRoster({ workers, invites, recent }: Team): void {
  const rules = settingsOf(manager.business)
  const week = thisWeek(rules)
  const shiftsOf = byWorker(recent)
  // What an old record held has gone over to the login. Restored, it would be a second person.
  const isElsewhere = signsInElsewhere(workers)
  // Active people are always listed. An archived record is left out only if its e-mail address
  // belongs to a login on the team; any other archived one stays and is marked as past.
  const listed = workers.filter((person) => person.active || !isElsewhere(person))
  const people = listed.map((person) => {
    const terms = termsNow(person, rules)
    // The order matters: the person's own fields come first, and name, rate and pay_rate then
    // replace them. The stored pay_rate gives way to the hourly figure of the terms that hold now,
    // so that salaries and hourly rates sort together.
    return {
      ...person,
      person,
      name: manager.team.nameOf.get(person.id),
      rate: rateOf(terms),
      pay_rate: effHourly(terms),
      hours: hoursIn(week, shiftsOf.get(person.id) ?? [], rules),
    }
  })
  // Gets all workers, not just the listed ones, since it has to compare the kept records with the
  // logins itself.
  offerKnown(workers)
  roster.show([
    ...people,
    ...invites.map((invite) => ({ ...invite, name: invite.email, rate: rateOf(invite), hours: 0 })),
  ])
}

function nameCell({ person, name, hours, answer }: Member): Markup {
  if (!person) return html`<div>${mailAddress(name)}${invitationAdvice(answer)}</div>`
  const week = weekLoad(hours, person.capacity_hours)
  const role = manager.team.crewBy.get(person.id)
  // Without a warehouse role this stays empty and no pill is drawn; a role "driver" would read
  // "Driver".
  const warehouse =
    role &&
    html` <span class="pill sent" title="Assigned to the warehouse crew — warehouse hours count in this person's payroll">Warehouse · ${role[0]!.toUpperCase() + role.slice(1)}</span>`
  return html`<div><b data-no-tr>${name}</b>${person.job_title && html`<span class="muted role"><span> · </span>${theirs(person.job_title)}</span>`}${warehouse}
    <small class="${week.over && 'over'}">${week.text}</small></div>`
}

function standingCell({ person, answer }: Member): Markup {
  if (!person) return invitationPill(answer)
  const [standing, pill] = wstatus(person)
  return html`<span class="pill ${pill}">${standing}</span>`
}

function actionsCell({ person }: Member): Markup {
  // An invitation can be withdrawn only by those who approve time; for others the cell stays
  // without a button.
  const act = person
    ? html`<button type="button" class="mini" data-do="person" title="Open actions">Actions ▾</button>`
    : approvesTime() &&
      html`<button type="button" class="mini danger" data-do="withdraw" title="Delete" aria-label="Delete"><i data-ic=trash></i></button>`
  return html`<div class="acts">${act}</div>`
}

/**
 * Each entry depends on its own condition: details need their panel on the page, a shift needs an
 * active person, and archiving or restoring needs the right to do so.
 */
function _workerActionSheet(person: Person): void {
  openSheet(person.full_name || person.business || 'Crew member', [
    element('wdPanel') && { label: '👤 Details', run: () => openWorkerDetails(person) },
    person.active && { label: '➕ Add shift', run: () => addShift(person) },
    // Whoever looks after a client's crew belongs to no team of theirs.
    WF.openChatDM && manager.ids === CLIENT_IDS && { label: '💬 Message', run: () => WF.openChatDM?.(person.id) },
    mayArchive(person) && {
      label: person.active ? '📦 Archive' : '♻️ Restore',
      danger: Boolean(person.active),
      apart: true,
      run: () => setActive(person, !person.active),
    },
  ])
}

/** Who is of the office is for the owner to say. */
const mayArchive = ({ role }: Person) => (role === 'worker' ? managesBusiness() : WF.perm?.canManageUsers !== false)

async function addShift({ id, full_name, business }: Person): Promise<void> {
  const result = await editTimeCard(null, {
    isNew: true,
    workerId: id,
    workerName: full_name || business || 'crew',
    employer: manager.business,
    actorId: window.__auditActor,
    actorName: window.__auditActorName,
  })
  // No result means that nothing was entered, so neither a message nor a reload follows.
  if (result?.error) toast(`Couldn't add the shift: ${explain(result.error.message)}`)
  else if (result) load()
}

async function setActive(person: Person, active: boolean): Promise<void> {
  // An update that matches no row is no error. Asking for the ids back lets hasChanged see whether
  // a row was touched.
  const answer = await supa.from('profiles').update({ active }).eq('id', person.id).select('id')
  if (answer.error)
    toast(`Couldn't ${active ? 'restore' : 'archive'} ${displayName(person)}: ${explain(answer.error.message)}`)
  else await hasChanged(answer)
  // Also after a failure, so the list shows what is really stored.
  await load()
}

/** Whoever is terminated stays on the crew until they are archived. */
async function offerToArchive(person: Person): Promise<void> {
  // Runs after the details were saved with a new status of Terminated. It asks only about people
  // who are still active, and only those who may archive them.
  if (!person.active || !mayArchive(person)) return
  const sure = await openDialog({
    title: `Archive ${displayName(person)}, too?`,
    note: 'Until then they stay on the crew: whoever has a login can clock in, and a salary goes on. What they are owed stays on payroll.',
    okText: 'Archive',
    cancelText: 'Not now',
  })
  if (sure) await setActive(person, false)
}

async function withdraw({ id, email }: Invite): Promise<void> {
  const question = { title: 'Delete this pending invite?', note: email, okText: 'Delete', danger: true }
  if (!(await openDialog(question))) return
  // The ids are asked for as in setActive: somebody else may have deleted the invitation, or it
  // may have been taken up, while the question stood open.
  const answer = await supa.from('worker_invites').delete().eq('id', id).select('id')
  if (answer.error) toast(`Couldn't delete: ${explain(answer.error.message)}`)
  else await hasChanged(answer)
  await load()
}
