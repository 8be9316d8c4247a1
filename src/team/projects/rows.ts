/*
 * Builds the table row of one project as markup, from the project and the `Projects` of the same
 * load. `projectRow` is where it starts: it passes both on to the builders of the single cells,
 * which read signals, health, people and tickets and change none of them. A builder returns
 * `false` for a part that has nothing to say. Buttons and selects do nothing by themselves here;
 * they carry `data-do`, and `data-which` where one entry is meant, while the row carries the
 * project's id.
 */
import { PHASES, specialtyName } from '../../business/constants'
import { displayName, fmtDate, money } from '../../core/format'
import { html, type Markup, theirs } from '../../core/html'
import { actionsButton } from '../../core/sheet'
import { workerOpts } from './choices'
import { coverageOf, supervisionOf } from './crew'
import { LEVELS } from './health'
import { marginOf } from './labour'
import { leftOf, type Project } from './project'
import { crewOf, type Projects } from './projects'

/** What a project counts as in the filter of the list. */
export function standingOf({ status, closed, active }: Pick<Project, 'status' | 'closed' | 'active'>) {
  // Being finished wins over `active`: a closed project is 'completed' whether it is still active
  // or not, so 'archived' is left for those that are inactive without being finished.
  if (status === 'Completed' || closed) return 'completed'
  return active ? 'active' : 'archived'
}

/**
 * Looks at the status alone. An archived project can be on hold as well, and its row then shows
 * both pills.
 */
export const isOnHold = ({ status }: Pick<Project, 'status'>) => status === 'On Hold'

/** Nothing is at risk where nobody works. */
export const isUnderWay = (project: Project) => Boolean(project.active) && !isOnHold(project)

/** How it stands; whoever works there, and what changes that, is folded away. */
export function projectRow(project: Project, all: Projects): Markup {
  // Health shows only while the project is under way, but a missing log shows on everything
  // active, on hold or not. A phase of null or 0 is read as phase 1, and missing progress as 0%.
  const { id, name, customer_name, active, phase, progress, target_completion_date: target } = project
  return html`<tr data-id="${id}" class="${!active && 'past'}">
    <td class="ac-title"><div><b data-no-tr>${name}</b> ${isOnHold(project) && html`<span class="pill draft">On hold</span> `}${!active && html`<span class="pill draft">archived</span>`}${isUnderWay(project) && healthPill(project, all)}${active && missingLog(project, all)}${customer_name && html`<small data-no-tr>${customer_name}</small>`}</div></td>
    <td class="ac-lead"><div>Phase ${phase || 1}: ${PHASES[phase || 1]} · ${progress || 0}%${target && html`<small>due ${fmtDate(target)}</small>`}</div></td>
    <td class="ac-lead"><div>${moneyCell(project, all)}</div></td>
    <td class="ac-lead">${crewFold(project, all)}</td>
    <td><div class="acts">${actionsButton(name, 'menu')}</div></td>
  </tr>`
}

function healthPill({ id }: Project, { health }: Projects): Markup {
  // The `!` holds because `readProjects` rates the health of each job it returns. A project from
  // another load might have no entry, and taking the result apart would throw.
  const { score, reasons } = health.get(id)!
  const { icon, label, pill } = LEVELS[score]
  return html`<span class="pill ${pill}" title="${reasons.join(', ') || 'No open issues'}"><span class="pic">${icon} </span>${label}</span>`
}

/** Somebody may have worked on a project that is on hold, too. */
function missingLog({ id }: Project, { signals }: Projects): Markup | false {
  // Both sets hold the jobs of the business's own today, so a log dated yesterday does not take
  // the pill away.
  return (
    signals.clockedTodayJobs.has(id) &&
    !signals.loggedTodayJobs.has(id) &&
    html` <span class="pill unpaid" title="Crew clocked hours on this job today but no daily site log has been filed yet.">Missing site log</span>`
  )
}

function moneyCell({ id, contract_value }: Project, { signals }: Projects): Markup | false {
  // Without an invoice entry the amounts fall back to zero, and with no contract either the cell
  // stays empty. Where something was billed without a contract, only the 'Out' part is dropped.
  // Example: a contract of 10000 with 4000 billed and 5000 unbilled shows 5000 out, the smaller of
  // 5000 and the remaining 6000.
  const billed = signals.billedByJob.get(id) ?? { amount: 0, unbilled: 0 }
  const contract = Number(contract_value) || 0
  return (
    (contract > 0 || billed.amount > 0) &&
    html`Contract ${money(contract)}<span class="sr"> · </span><small>Billed ${money(billed.amount)}${contract > 0 && ` · Out ${money(leftOf(contract, billed))}, not yet billed`}</small>`
  )
}

function labourLine({ id }: Project, { signals }: Projects): Markup | false {
  // Projects without closed shifts have no entry. Labour that brings in nothing is left out too,
  // so `marginOf` is never asked about a revenue of 0.
  const labour = signals.jobLabor.get(id)
  return (
    labour !== undefined &&
    labour.rev > 0 &&
    html`<small class="${labour.rev < labour.cost && 'over'}">${money(labour.cost)} cost · <span class="pic">💵 </span>${money(labour.rev)} rev · ${marginOf(labour.rev, labour.cost)}% margin on labour</small>`
  )
}

function crewFold(project: Project, all: Projects): Markup {
  const { name, address, lat, lead_worker } = project
  // The lead is looked for among those who can be given work, while `crewOf` takes the id as it
  // stands. A lead who is no longer among them is therefore not named, but still counted.
  const lead = all.activeWk.find((person) => person.id === lead_worker)
  // The set counts a lead who is also on the crew once. Lead a with crew a and b gives 2 - 1,
  // shown as '+1'; if a is not found in `activeWk`, the same crew reads '2 crew'.
  const others = new Set(crewOf(project, all)).size - (lead ? 1 : 0)
  const who = lead
    ? theirs(`${displayName(lead)}${others ? ` +${others}` : ''}`)
    : others
      ? `${others} crew`
      : 'Nobody yet'
  // The lead select is given the present lead at most, not all of `activeWk`. Latitude is compared
  // with null because 0 is a valid one.
  return html`<details class="crew"><summary>${who}${remarkOn(project, all)}</summary>
    <div>${theirs(address) || 'No address'}${lat != null && html` <span class="pill plain" title="Jobsite location pinned for geofenced clock-in">pinned</span>`}</div>
    <label>Crew lead <select data-do="lead" aria-label="Crew lead of ${name}">${workerOpts(lead ? [lead] : [], lead_worker)}</select></label>
    ${crewCell(project, all)}
    ${labourLine(project, all)}</details>`
}

/** That something about the crew wants to be seen to also shows while it is folded. */
function remarkOn(project: Project, all: Projects): Markup | false {
  const { people, tickets } = all
  const crew = crewOf(project, all)
  // Uses the same checks as `crewCell`, so the folded mark and the pills inside agree. Ids without
  // a person are skipped for supervision, and what is 'paid' needs no attention.
  const remarks = [
    ...(project.required_specialties ?? []).map((ticket) => coverageOf(ticket, crew, tickets)),
    ...supervisionOf(crew.flatMap((id) => people.get(id) ?? [])),
  ].filter(({ pill }) => pill !== 'paid')
  if (!remarks.length) return false
  // One 'overdue' remark is enough for level 2; whatever else is left gives level 1.
  const level = remarks.some(({ pill }) => pill === 'overdue') ? 2 : 1
  return html` <span class="level" data-level="${level}"><span class="sr">needs a look</span></span>`
}

function crewCell(project: Project, all: Projects): Markup {
  const { people, tickets, signals } = all
  // The chips come from the places and not from `crewOf`, since removing somebody needs the id of
  // the place. A lead without a place gets no chip, yet counts for tickets and supervision below.
  const places = signals.crewByJob.get(project.id) ?? []
  const crew = crewOf(project, all)
  const required = project.required_specialties ?? []
  const remarks = supervisionOf(crew.flatMap((id) => people.get(id) ?? []))
  const nameOf = (id: string) => (people.has(id) ? displayName(people.get(id)!) : 'Worker')
  return html`<div>${places.map(
    ({ id, worker }) =>
      html`<span class="pill plain">${theirs(nameOf(worker))}${takeAway('leave', id, 'Remove from crew', nameOf(worker))}</span> `,
  )}<select data-do="join" aria-label="Add worker to ${project.name}"><option value="">+ add worker</option></select></div>
  <div>Tickets: ${
    required.length
      ? required.map((ticket) => {
          const { mark, pill, note, hint } = coverageOf(ticket, crew, tickets)
          const name = specialtyName(ticket)
          return html`<span class="pill ${pill}" title="${hint}"><span class="pic">${mark} </span>${name}${note}${takeAway('unrequire', ticket, 'Remove requirement', name)}</span> `
        })
      : 'none required '
  }<select data-do="require" aria-label="Require a ticket on ${project.name}"><option value="">+ require</option></select></div>
  ${
    remarks.length > 0 &&
    html`<div>Supervision: ${remarks.map(({ mark, text, pill, hint }) => html`<span class="pill ${pill}" title="${hint}">${mark && html`<span class="pic">${mark}</span>`}${text}</span> `)}</div>`
  }`
}

/**
 * `which` is the id of a place for 'leave' and a ticket for 'unrequire'. The name goes into the
 * label because a bare × would not tell a screen reader whom or what it removes.
 */
function takeAway(what: string, which: string, hint: string, name: string): Markup {
  return html`<button type="button" data-do="${what}" data-which="${which}" title="${hint}" aria-label="${hint}: ${name}">×</button>`
}
