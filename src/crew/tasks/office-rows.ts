/*
 * Builds the list rows for what customers asked for. Each row holds the request itself, followed
 * by a state block that branches on the status: waiting for triage, done, or anything else, which
 * is taken as in progress. The buttons carry only `data-do` names next to the row's id, so these
 * names have to match the handlers of the view that shows the list.
 */
import { leaverMark } from '../../business/people/leaver'
import { asRequested } from '../../business/preferred-time'
import { figure, fmtDate } from '../../core/format'
import { html, type Markup, theirs } from '../../core/html'
import { pictured } from '../../core/label'
import type { Office } from './office'
import { stepsOf, type Task } from './task'
import { thumbnail } from './thumbnails'

/**
 * Offered while a request waits for triage or is in progress; a completed one has no such button
 * here.
 */
export const DELETE = html`<button type="button" class="mini danger" data-do="delete" title="Delete" aria-label="Delete"><i data-ic=trash></i></button>`
export const REVIEWED = html`<span class="pill paid"><span class="pic">✓ </span>reviewed</span>`

/** What a customer asked for, and how far it is. */
export function requestRow(task: Task, office: Office): Markup {
  const { id, title, priority, location, client_name, client_email, client_notes } = task
  // Any priority other than critical, high or medium reads "Low", a missing one included.
  const urgency =
    priority === 'critical'
      ? html`<span class="pill overdue"><span class="pic">🔴 </span>URGENT</span>`
      : html`<span class="pill plain">${priority === 'high' ? 'High' : priority === 'medium' ? 'Standard' : 'Low'}</span>`
  return html`<li data-id="${id}">
    <div><b data-no-tr>${title}</b><span class="pills">${urgency}</span>
      ${location && html`<small><i data-ic=location></i> ${theirs(location)}</small>`}
      ${client_name && html`<small>From ${theirs(client_name)}${client_email && ` · ${client_email}`}</small>`}
      ${client_notes && html`<p class="lines">${asRequested(client_notes)}</p>`}
      ${thumbnail(task, 'before', 'Reported photo')}</div>
    <div class="state">${requestState(task, office)}</div></li>`
}

function requestState(task: Task, { names, people }: Office): Markup {
  const { status, worker, category, completed_at, completed_signed, reviewed_at, actual_hours, budget_hours } = task
  // Without a worker, or with one the map doesn't know, this is undefined and the name is left out
  // below.
  const name = names.get(worker ?? '')
  if (status === 'triage') {
    return html`<button type="button" class="btn quiet" data-do="triage">${pictured('🔧 Triage & dispatch')}</button>${DELETE}`
  }
  if (status === 'done') {
    // Missing parts drop out before joining, and so do 0 logged hours. With 3 hours logged of 4
    // budgeted the last part reads "3h logged / 4h budget".
    const facts = [
      completed_at && fmtDate(completed_at),
      name && `by ${name}`,
      actual_hours && `${figure(actual_hours)}h logged${budget_hours ? ` / ${figure(budget_hours)}h budget` : ''}`,
    ]
    // A review stands in for the missing signature: the sign-off warning shows only while there is
    // neither.
    return html`<span class="pills"><span class="pill paid"><span class="pic">✓ </span>Completed</span>
      ${!completed_signed && !reviewed_at && html`<span class="pill unpaid" title="An apprentice recorded this work — a journeyman or the office still needs to sign it off as up to code.">awaiting sign-off</span>`}
      ${reviewed_at && REVIEWED}</span>
      <small>${facts.filter(Boolean).join(' · ')}</small>
      ${thumbnail(task, 'after', 'Completed work')}
      <button type="button" class="mini" data-do="review">Review</button>`
  }
  const steps = stepsOf(task)
  // Two ticked steps of five give "2/5 steps"; a task without steps gives false, which is filtered
  // out.
  const progress = steps.length > 0 && `${steps.filter(({ d }) => d).length}/${steps.length} steps`
  return html`<span class="pills"><span class="pill sent"><span class="pic">● </span>In progress</span>${leaverMark(people, worker)}</span>
    <small>${theirs(name)}${name && (category || progress) && ' · '}${[category, progress].filter(Boolean).join(' · ')}</small>
    <div class="acts"><button type="button" class="mini" data-do="edit">Edit</button>${DELETE}</div>`
}
