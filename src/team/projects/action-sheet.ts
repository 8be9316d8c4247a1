import { logAudit } from '../../business/audit'
import { openJobBudgets } from '../../business/budgets'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { getLoc } from '../../core/device/position'
import { openDialog } from '../../core/dialog'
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
  openSheet(name || 'Project', [
    { label: '📂 Open project', run: () => openJobDocs(id, name) },
    WF.openChatJob && { label: '💬 Crew chat', run: () => WF.openChatJob?.(id) },
    {
      label: lat == null ? '📍 Pin location' : '📍 Re-pin location',
      run: () => busy(button, () => pin(id), '📍 Locating…'),
    },
    { label: '⏱ Budgets & margins', run: () => openJobBudgets(id, name, projects.load) },
    { label: active ? '📦 Archive' : '♻️ Restore', run: () => busy(button, () => setActive(project, !active)) },
    { label: '🕓 Activity', run: () => run('activityTimeline', 'project', id, name || 'Project') },
    { label: '🗑️ Delete', run: () => busy(button, () => remove(project)), danger: true, apart: true },
  ])
}

async function pin(id: string): Promise<void> {
  const place = await getLoc()
  if (!place) {
    return toast("Couldn't get your location. Allow location access and pin while you're standing at the jobsite.")
  }
  if (!(await store(id, place))) return
  toast('Jobsite location pinned ✓  Clock-ins beyond the geofence radius from here will be flagged.')
  await projects.load()
}

async function setActive({ id, name }: Project, active: boolean): Promise<void> {
  if (await store(id, { active })) logAudit('project', active ? 'restored' : 'archived', id, name)
  await projects.load()
}

async function store(id: string, fields: Partial<Project>): Promise<boolean> {
  const { data, error } = await supa.from('jobs').update(fields).eq('id', id).select('id')
  if (error) toast(`The project wasn't changed: ${explain(error.message)}`)
  return !error && hasChanged({ data })
}

async function remove({ id, name }: Project): Promise<void> {
  const sure = await openDialog({
    title: 'Delete this project permanently?',
    note: `${name || 'Project'}. This can't be undone.`,
    okText: 'Delete',
    danger: true,
  })
  if (!sure) return
  const { data, error } = await supa.from('jobs').delete().eq('id', id).select('id')
  if (error && /foreign key|violates|23503|still referenced/i.test(error.message)) {
    toast(
      "This project has time entries logged against it, so it can't be deleted. Use Archive instead — it keeps the records but hides it from new clock-ins.",
    )
  } else if (error) toast(`Couldn't delete: ${explain(error.message)}`)
  else if (await hasChanged({ data })) {
    logAudit('project', 'deleted', id, name)
    void window.__reloadTeam?.()
  }
  await projects.load()
}
