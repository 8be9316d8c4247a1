import { byWorker, hourly, hoursIn } from '../../business/pay'
import { thisWeek } from '../../business/pay-period'
import { settingsOf } from '../../business/settings'
import { editTimeCard } from '../../business/time-card'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { draw, html, type Markup } from '../../core/html'
import { formPage } from '../../core/lists/form-page'
import { mountListSearch } from '../../core/lists/search'
import { WF } from '../../core/namespace'
import { openSheet } from '../../core/sheet'
import { toast } from '../../core/toast'
import { element, load, manager, showFigure } from '../manager'
import type { Invite, Person } from '../team'
import { openWorkerDetails } from './details'
import { weekLoad, wstatus } from './standing'

declare module '../../core/namespace' {
  interface Namespace {
    openChatDM?: (person: string) => unknown
  }
}

/** The people of the business, and those who were invited and haven't signed up yet. */
export const roster = { wire, draw: drawRoster }

function wire(): void {
  const list = element('workers')
  list?.addEventListener('click', onClick)
  if (manager.ids !== WF.CLIENT_IDS || !list) return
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

function drawRoster(): void {
  const { workers, invites, activeWk, recent } = manager.team
  const rules = settingsOf(manager.business)
  const week = thisWeek(rules)
  const shiftsOf = byWorker(recent)
  const people = workers.map((person) => personRow(person, hoursIn(week, shiftsOf.get(person.id) ?? [], rules)))
  const rows = [...people, ...invites.map(inviteRow)]
  const empty = html`<tr data-nohit><td colspan="6">No workers yet. Invite one below.</td></tr>`
  draw(element('workers'), rows.length ? html`${rows}` : empty)
  showFigure('count', activeWk.length)
}

function personRow(person: Person, hours: number): Markup {
  const { nameOf, crewBy } = manager.team
  const [standing, pill] = wstatus(person)
  const week = weekLoad(hours, person.capacity_hours)
  const role = crewBy.get(person.id)
  const warehouse =
    role &&
    html` <span class="pill sent" title="Assigned to the warehouse crew — warehouse hours count in this person's payroll">Warehouse · ${role[0]!.toUpperCase() + role.slice(1)}</span>`
  return html`<tr class="${person.active ? '' : 'past'}">
    <td><div><b>${nameOf.get(person.id)}</b>${person.job_title && html`<span class="muted role"><span> · </span>${person.job_title}</span>`}${warehouse}
      <small class="${week.over && 'over'}">${week.text}</small></div></td>
    <td class="ac-lead">${person.trade || '—'}</td>
    <td class="ac-third">${person.level || '—'}</td>
    <td class="num ac-third">${hourly(person.pay_rate) || '—'}</td>
    <td><span class="pill ${pill}">${standing}</span></td>
    <td class="ac-third"><div class="acts"><button type="button" class="mini" data-wmenu="${person.id}" title="Open actions">Actions ▾</button></div></td>
  </tr>`
}

function inviteRow({ email, trade, level, pay_rate }: Invite): Markup {
  return html`<tr>
    <td><div>${email}</div></td>
    <td class="ac-lead">${trade || '—'}</td>
    <td class="ac-third">${level || '—'}</td>
    <td class="num ac-third">${hourly(pay_rate) || '—'}</td>
    <td><span class="pill unpaid">invited</span></td>
    <td class="ac-third"><div class="acts"><button type="button" class="mini danger" data-invdel="${email}" title="Delete" aria-label="Delete"><i data-ic=trash></i></button></div></td>
  </tr>`
}

function onClick({ target }: Event): void {
  const { dataset } = (target as Element).closest<HTMLElement>('[data-wmenu], [data-invdel]') ?? {}
  const person = manager.team.workers.find(({ id }) => id === dataset?.wmenu)
  if (person) _workerActionSheet(person)
  else if (dataset?.invdel) withdrawInvite(dataset.invdel)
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
    jobs: manager.team.jobs,
    actorId: window.__auditActor,
    actorName: window.__auditActorName,
  })
  if (result?.error) toast(`Couldn't add the shift: ${result.error.message}`)
  else if (result) load()
}

async function setActive({ id, full_name }: Person, active: boolean): Promise<void> {
  const { error } = await supa.from('profiles').update({ active }).eq('id', id)
  if (error) toast(`Couldn't ${active ? 'restore' : 'archive'} ${full_name ?? 'this person'}: ${error.message}`)
  load()
}

async function withdrawInvite(email: string): Promise<void> {
  const { business } = manager
  if (!(await openDialog({ title: 'Delete this pending invite?', okText: 'Delete' }))) return
  const { error } = await supa.from('worker_invites').delete().eq('employer', business).eq('email', email)
  if (error) toast(`Couldn't delete: ${error.message}`)
  else load()
}
