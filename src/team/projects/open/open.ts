import { customerLink } from '../../../business/share/link'
import { copyText } from '../../../core/copy'
import { openDialog } from '../../../core/dialog'
import { draw, html, theirs } from '../../../core/html'
import { pictured } from '../../../core/label'
import { publish, WF } from '../../../core/namespace'
import { $, hasView, say } from '../../../core/page'
import { toast } from '../../../core/toast'
import { run } from '../../../shell/areas'
import { element, placeOf } from '../../manager'
import type { Project } from '../project'
import { actions, parts, projects } from '../projects'
import { turnTo } from './begun'
import { current, currentId } from './current'
import { sections } from './section'

/** Shows one project in place of all. Answers its parts, which are still being read. */
export function openJobDocs(id: string, name?: string | null): unknown[] {
  const panel = $('jobdocs-panel')!
  turnTo(id)
  panel.hidden = false
  // The list behind it may still tell that a project was added.
  say(element('jobMsg'))
  entitle(name)
  for (const line of panel.querySelectorAll('.msg')) say(line)
  const read = sections.map((section) => section.open(id))
  fillOpen()
  scrollToProjects('smooth')
  $('jd-title')!.focus({ preventScroll: true })
  return read
}

const entitle = (name?: string | null) => draw($('jd-title'), html`Project — ${theirs(name) || 'Project'}`)

export function closeProject(): void {
  const panel = $('jobdocs-panel')
  if (!panel || panel.hidden) return
  panel.hidden = true
  turnTo('')
  scrollToProjects()
}

/** The operator's page has more above them. */
function scrollToProjects(behavior: ScrollBehavior = 'auto'): void {
  const place = placeOf('jobsList')
  if (place?.matches('.managed')) place.scrollIntoView({ behavior })
  else window.scrollTo({ top: 0, behavior })
}

window.addEventListener('hashchange', closeProject)

/** What shows the project's own fields. It follows them when they were changed elsewhere. */
export const fields: ((project: Project) => void)[] = []

function fillOpen(): void {
  const project = current()
  if (!project) return
  entitle(project.name)
  for (const fill of fields) fill(project)
}
parts.push({
  draw: fillOpen,
  wire() {
    // Not every page with projects has warranties and equipment.
    for (const part of ['warranty', 'equipment']) {
      $('jobdocs-panel')!.querySelector<HTMLElement>(`[data-do="${part}"]`)!.hidden = !hasView(`view-${part}`)
    }
  },
})

/** Shows one pane of the project; the one chosen last stays for the next project. */
export function _jdSetTab(chosen: string): void {
  const panel = $('jobdocs-panel')!
  for (const tab of panel.querySelectorAll<HTMLElement>('[data-tab]')) {
    tab.ariaPressed = String(tab.dataset.tab === chosen)
  }
  for (const pane of panel.querySelectorAll<HTMLElement>('[data-pane]')) pane.hidden = pane.dataset.pane !== chosen
}

declare module '../../../core/namespace' {
  interface Namespace {
    openExtraWork?: typeof openExtraWork
  }
}
publish({ openExtraWork })

/** Shows what was agreed on beside the contract of a project, from wherever that is named. A one-time visit has it on its invoice. */
async function openExtraWork(business: string, id: string): Promise<void> {
  await projects.open(business)
  const project = projects.data?.byId.get(id)
  if (!project) return
  _jdSetTab('co')
  // What stands above it takes its room first.
  await Promise.all(openJobDocs(id, project.name))
  $('jd-changes')!.scrollIntoView({ behavior: 'smooth' })
}

Object.assign(actions, {
  open: (id: string) => openJobDocs(id, projects.data!.byId.get(id)?.name),
  back: closeProject,
  tab: (_id: string, _all: unknown, { dataset }: HTMLElement) => _jdSetTab(dataset.tab!),
  update: () => run('_printClientUpdateDoc', currentId(), current()?.name, projects.business),
  mail: () => run('_emailClientUpdate', currentId(), current()?.name, projects.business),
  progress: copyProgressLink,
  warranty: () => hand('warranty', WF.warrantyForJob),
  equipment: () => hand('equipment', WF.equipForJob),
})

async function copyProgressLink(_id: string, _all: unknown, control: HTMLElement): Promise<void> {
  const token = current()?.progress_token
  if (!token) return toast('Save the latest update first, then reopen this project to get the link.')
  const link = customerLink('progress', token)
  if (!(await copyText(link))) {
    const title = 'Copy this live progress link to send your client:'
    await openDialog({
      title,
      note: current()!.name,
      fields: [{ name: 'link', label: 'Link', value: link }],
      okText: 'Done',
      cancelText: 'Close',
    })
    return
  }
  control.textContent = '✓ Link copied'
  setTimeout(() => draw(control, pictured('🔗 Client progress link')), 1800)
}

function hand(module: string, open: ((project: Project, business: string) => unknown) | undefined): unknown {
  const project = current()
  if (!project) return toast('Reopen this project and try again.')
  if (!open) return toast(`Refresh the page to load the ${module} module, then try again.`)
  return open(project, projects.business)
}
