import { logAudit } from '../../business/audit'
import { openJobBudgets } from '../../business/budgets'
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

actions.menu = (id, { byId }) => _jobActionSheet(byId.get(id)!)

function _jobActionSheet(project: Project): void {
  const { id, name, active, lat } = project
  openSheet(name || 'Project', [
    { label: '📂 Open project', run: () => openJobDocs(id, name) },
    WF.openChatJob && { label: '💬 Crew chat', run: () => WF.openChatJob?.(id) },
    { label: lat == null ? '📍 Pin location' : '📍 Re-pin location', run: () => pin(id) },
    { label: '⏱ Budgets & margins', run: () => openJobBudgets(id, name) },
    { label: active ? '📦 Archive' : '♻️ Restore', run: () => setActive(project, !active) },
    { label: '🕓 Activity', run: () => run('activityTimeline', 'project', id, name || 'Project') },
    { label: '🗑️ Delete', run: () => remove(project), danger: true, apart: true },
  ])
}

async function pin(id: string): Promise<void> {
  const place = await getLoc()
  if (!place) {
    return toast("Couldn't get your location. Allow location access and pin while you're standing at the jobsite.")
  }
  if (!(await store(id, place))) return
  toast('Jobsite location pinned ✓  Clock-ins beyond the geofence radius from here will be flagged.')
  projects.load()
}

async function setActive({ id, name }: Project, active: boolean): Promise<void> {
  if (await store(id, { active })) logAudit('project', active ? 'restored' : 'archived', id, name)
  projects.load()
}

async function store(id: string, fields: Partial<Project>): Promise<boolean> {
  const { data, error } = await supa.from('jobs').update(fields).eq('id', id).select('id')
  if (error) toast(`The project wasn't changed: ${explain(error.message)}`)
  return !error && hasChanged({ data })
}

async function remove({ id, name }: Project): Promise<void> {
  const question = { title: 'Delete this project permanently?', note: "This can't be undone.", okText: 'Delete' }
  if (!(await openDialog({ ...question, danger: true }))) return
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
  projects.load()
}
