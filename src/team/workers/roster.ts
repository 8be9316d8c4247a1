import { CLIENT_IDS } from '../../business/constants'
import { byWorker, hourly, hoursIn } from '../../business/pay'
import { thisWeek } from '../../business/pay-period'
import { settingsOf } from '../../business/settings'
import { editTimeCard } from '../../business/time-card'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { displayName } from '../../core/format'
import { hasChanged } from '../../core/has-changed'
import { draw, html, type Markup } from '../../core/html'
import { formPage } from '../../core/lists/form-page'
import { mountListSearch } from '../../core/lists/search'
import { WF } from '../../core/namespace'
import { openSheet } from '../../core/sheet'
import { toast } from '../../core/toast'
import { element, load, manager, teamView } from '../manager'
import type { Invite, Person, Team } from '../team'
import { openWorkerDetails, wireDetails } from './details'
import { wireInvitation } from './invitation'
import { weekLoad, wstatus } from './standing'

declare module '../../core/namespace' {
  interface Namespace {
    openChatDM?: (person: string) => unknown
  }
}

/** The people of the business, and those who were invited and haven't signed up yet. */
teamView<Team>({
  list: 'workers',
  read: (team) => team,
  draw: drawRoster,
  wire,
  respond: {
    person: (id, { workers }) => _workerActionSheet(workers.find((person) => person.id === id)!),
    withdraw: (id, { invites }) => withdraw(invites.find((invite) => invite.id === id)!),
  },
})

function wire(): void {
  wireInvitation()
  wireDetails()
  const list = element('workers')!
  if (manager.ids !== CLIENT_IDS) return
  mountListSearch({ listId: list.id, placeholder: 'Search…' })
  const page = formPage({
    formId: manager.ids.inviteForm!,
    label: '+ Invite worker',
    backLabel: 'Back to list',
    btnClass: 'cat-add',
    btnStyle: '',
  })
  if (page) document.getElementById(`${list.id}-searchbar`)?.append(page.addBtn)
}

function drawRoster({ workers, invites, recent }: Team): void {
  const rules = settingsOf(manager.business)
  const week = thisWeek(rules)
  const shiftsOf = byWorker(recent)
  const people = workers.map((person) => personRow(person, hoursIn(week, shiftsOf.get(person.id) ?? [], rules)))
  const rows = [...people, ...invites.map(inviteRow)]
  const empty = html`<tr data-nohit><td colspan="6">No workers yet. Invite one below.</td></tr>`
  draw(element('workers'), rows.length ? html`${rows}` : empty)
}

function personRow(person: Person, hours: number): Markup {
  const { nameOf, crewBy } = manager.team
  const [standing, pill] = wstatus(person)
  const week = weekLoad(hours, person.capacity_hours)
  const role = crewBy.get(person.id)
  const warehouse =
    role &&
    html` <span class="pill sent" title="Assigned to the warehouse crew — warehouse hours count in this person's payroll">Warehouse · ${role[0]!.toUpperCase() + role.slice(1)}</span>`
  return html`<tr data-id="${person.id}" class="${person.active ? '' : 'past'}">
    <td><div><b>${nameOf.get(person.id)}</b>${person.job_title && html`<span class="muted role"><span> · </span>${person.job_title}</span>`}${warehouse}
      <small class="${week.over && 'over'}">${week.text}</small></div></td>
    <td class="ac-lead">${person.trade || '—'}</td>
    <td class="ac-third">${person.level || '—'}</td>
    <td class="num ac-third">${hourly(person.pay_rate) || '—'}</td>
    <td><span class="pill ${pill}">${standing}</span></td>
    <td class="ac-third"><div class="acts"><button type="button" class="mini" data-do="person" title="Open actions">Actions ▾</button></div></td>
  </tr>`
}

function inviteRow({ id, email, trade, level, pay_rate }: Invite): Markup {
  return html`<tr data-id="${id}">
    <td><div>${email}</div></td>
    <td class="ac-lead">${trade || '—'}</td>
    <td class="ac-third">${level || '—'}</td>
    <td class="num ac-third">${hourly(pay_rate) || '—'}</td>
    <td><span class="pill unpaid">invited</span></td>
    <td class="ac-third"><div class="acts"><button type="button" class="mini danger" data-do="withdraw" title="Delete" aria-label="Delete"><i data-ic=trash></i></button></div></td>
  </tr>`
}

function _workerActionSheet(person: Person): void {
  openSheet(person.full_name || person.business || 'Crew member', [
    element('wdPanel') && { label: '👤 Details', run: () => openWorkerDetails(person) },
    person.active && { label: '➕ Add shift', run: () => addShift(person) },
    WF.openChatDM && { label: '💬 Message', run: () => WF.openChatDM?.(person.id) },
    {
      label: person.active ? '📦 Archive' : '♻️ Restore',
      danger: Boolean(person.active),
      apart: true,
      run: () => setActive(person, !person.active),
    },
  ])
}

async function addShift({ id, full_name, business }: Person): Promise<void> {
  const result = await editTimeCard(null, {
    isNew: true,
    workerId: id,
    workerName: full_name || business || 'crew',
    employer: manager.business,
    actorId: window.__auditActor,
    actorName: window.__auditActorName,
  })
  if (result?.error) toast(`Couldn't add the shift: ${result.error.message}`)
  else if (result) load()
}

async function setActive(person: Person, active: boolean): Promise<void> {
  const answer = await supa.from('profiles').update({ active }).eq('id', person.id).select('id')
  if (answer.error) toast(`Couldn't ${active ? 'restore' : 'archive'} ${displayName(person)}: ${answer.error.message}`)
  else await hasChanged(answer)
  await load()
}

async function withdraw({ id, email }: Invite): Promise<void> {
  const question = { title: 'Delete this pending invite?', note: email, okText: 'Delete', danger: true }
  if (!(await openDialog(question))) return
  const answer = await supa.from('worker_invites').delete().eq('id', id).select('id')
  if (answer.error) toast(`Couldn't delete: ${answer.error.message}`)
  else await hasChanged(answer)
  await load()
}
