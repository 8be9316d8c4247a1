/*
 * Puts the `menu` action of a project on a sheet of choices. The action looks the project up by
 * its id and builds the entries from its current state, so archiving and pinning are worded to
 * fit. Entries that write run under `busy` with the button that opened the sheet. After writing
 * they call `projects.load`, which brings the change into the list.
 */
import { openJobBudgets } from '../../business/budgets'
import { deleteJob, setActive } from '../../business/jobs/removal'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { getLoc } from '../../core/device/position'
import { explain } from '../../core/failure'
import { hasChanged } from '../../core/has-changed'
import { WF } from '../../core/namespace'
import { openSheet } from '../../core/sheet'
import { toast } from '../../core/toast'
import { run } from '../../shell/areas'
import { openJobDocs } from './open/open'
import type { Project } from './project'
import { actions, projects } from './projects'

declare module '../../core/namespace' {
  interface Namespace {
    openChatJob?: (job: string) => unknown
  }
}

actions.menu = (id, { byId }, control) => _jobActionSheet(byId.get(id)!, control)

/** The sheet is gone by the time something is written, so the button that it came from is busy meanwhile. */
function _jobActionSheet(project: Project, button: HTMLElement): void {
  const { id, name, active, lat } = project
  // The chat entry is `undefined` as long as nobody has set `WF.openChatJob`, so the list given to
  // `openSheet` can hold a gap.
  openSheet(name || 'Project', [
    { label: '📂 Open project', run: () => openJobDocs(id, name) },
    WF.openChatJob && { label: '💬 Crew chat', run: () => WF.openChatJob?.(id) },
    {
      label: lat == null ? '📍 Pin location' : '📍 Re-pin location',
      run: () => busy(button, () => pin(id), '📍 Locating…'),
    },
    { label: '⏱ Budgets & margins', run: () => openJobBudgets(id, name, projects.load) },
    { label: active ? '📦 Archive' : '♻️ Restore', run: () => busy(button, () => archive(project, !active)) },
    { label: '🕓 Activity', run: () => run('activityTimeline', 'project', id, name || 'Project') },
    { label: '🗑️ Delete', run: () => busy(button, () => remove(project)), danger: true, apart: true },
  ])
}

async function pin(id: string): Promise<void> {
  const place = await getLoc()
  if (!place) {
    return toast("Couldn't get your location. Allow location access and pin while you're standing at the jobsite.")
  }
  // A failed write ends here: no success message, no reload.
  if (!(await store(id, place))) return
  toast('Jobsite location pinned ✓  Clock-ins beyond the geofence radius from here will be flagged.')
  await projects.load()
}

async function archive(project: Project, active: boolean): Promise<void> {
  await setActive(project, active, 'project')
  await projects.load()
}

/**
 * `select('id')` makes the update return the rows it touched. An update that matches no row isn't
 * an error in Supabase, so only those rows let `hasChanged` tell it from one that worked.
 */
async function store(id: string, fields: Partial<Project>): Promise<boolean> {
  const { data, error } = await supa.from('jobs').update(fields).eq('id', id).select('id')
  if (error) toast(`The project wasn't changed: ${explain(error.message)}`)
  return !error && hasChanged({ data })
}

async function remove(project: Project): Promise<void> {
  // The team is reloaded only after a deletion, and nobody waits for it. The projects are reloaded
  // either way.
  if (await deleteJob(project, 'project')) void window.__reloadTeam?.()
  await projects.load()
}
