import { crewView } from '../business/crew-views'
import { assessmentTitle, hazardName } from '../business/hazards'
import { html, type Markup } from '../core/html'
import { publish } from '../core/namespace'
import { _myTes } from './hours'
import { offerJobs } from './jobs'
import { isSignedIn, within } from './session'
import type { Task } from './tasks/task'

/** What the field views of all areas have in common. */
const field = {
  _myTes,
  _myTasksAll,
  _flhaTitle: assessmentTitle,
  _hz: hazardName,
  _imgRef,
  _jobLabel,
  offerCrewJobs: offerJobs,
  GEN_LABEL: "General / today's route",
}

declare module '../core/namespace' {
  interface Namespace extends Partial<typeof field> {}
}

/** Every task of the person, from each profile that the employer keeps of them; none when they can't be read. */
function _myTasksAll(person: string): Promise<Task[]> {
  return readMyTasks(person).catch(() => [])
}

/** The same, or a failure: no answer isn't the same as no tasks. */
export async function readMyTasks(person: string): Promise<Task[]> {
  const tasks = (await isSignedIn(person)) && (await within<Task[] | null>(crewView('tasks'), null))
  if (!tasks) throw new Error('The tasks could not be read.')
  return tasks
}

/** Where an image finds its picture; the photo loader fills in one that lies in the store. */
export function _imgRef(photo?: string | null): Markup {
  const direct = /^(data|https?|blob):/.test(photo ?? '')
  return direct ? html`src="${photo}"` : html`src="" data-photo-ref="${photo}"`
}

/** The place of a record: its job, or what was written for it. */
function _jobLabel(
  row: { job_id?: string | null; site_label?: string | null },
  names: Record<string, string>,
  fallback: string,
): string {
  return row.job_id ? (names[row.job_id] ?? fallback) : row.site_label || field.GEN_LABEL
}

publish(field)
