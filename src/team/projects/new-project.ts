import { logAudit } from '../../business/audit'
import { busy } from '../../core/busy'
import { uuid } from '../../core/device/ids'
import { explain } from '../../core/failure'
import { draw } from '../../core/html'
import { WF } from '../../core/namespace'
import { $, say } from '../../core/page'
import { saveNew } from '../../core/save-new'
import { whenShown } from '../../core/view'
import { notifyAssign } from './assigned'
import { workerOpts } from './choices'
import { closeProject } from './open/open'
import { actions, parts, projects } from './projects'

/** The project that the form is for has its id already. */
let id = uuid()
let customer: ReturnType<NonNullable<typeof WF.mountCustomerPicker>> | undefined

parts.push({
  draw({ activeWk }) {
    const leads = $<HTMLSelectElement>('job-worker')!
    const { value } = leads
    draw(leads, workerOpts(activeWk, value))
  },
})
actions.new = () => fold(true)
whenShown('job-form', wire)

/** The form is alone on the page while the box behind its button is ticked. */
function fold(open: boolean): void {
  const box = $<HTMLInputElement>('fold-jobs')!
  box.checked = open
  box.dispatchEvent(new Event('change'))
}

function wire(business: string): void {
  const form = $<HTMLFormElement>('job-form')!
  if (form.dataset.wired) return
  form.dataset.wired = '1'
  customer = WF.mountCustomerPicker?.($<HTMLInputElement>('jb-gc'), { owner: () => projects.business || business })
  $('fold-jobs')!.addEventListener('change', ({ target }) => {
    const { checked } = target as HTMLInputElement
    $('fold-label')!.classList.toggle('open', checked)
    if (!checked) return
    say('job-msg')
    $('job-name')!.focus()
  })
  form.addEventListener('submit', (event) => {
    event.preventDefault()
    busy(form.querySelector('.btn'), () => addProject(form))
  })
}

// The menu leads here, also while a project is open.
document.addEventListener('click', ({ target }) => {
  const link = (target as Element).closest<HTMLElement>('[data-view="view-team-jobs"], [data-secs="view-team-jobs"]')
  if (!link) return
  closeProject()
  if (link.dataset.newproject !== undefined) setTimeout(fold, 250, true)
})

const entered = (field: string) => $<HTMLInputElement | HTMLSelectElement>(field)!.value.trim()
const numberIn = (field: string) => Number(entered(field)) || null

async function addProject(form: HTMLFormElement): Promise<void> {
  const { business, data } = projects
  const name = entered('job-name')
  if (!name) {
    $('job-name')!.focus()
    return say('job-msg', 'Job name is required.', 'err')
  }
  say('job-msg', 'Saving…')
  const lead = entered('job-worker')
  const address = entered('job-addr') || null
  const kind = entered('jb-worktype')
  const { error, id: stored } = await saveNew('jobs', {
    id,
    employer: business,
    name,
    address,
    lead_worker: lead || null,
    budget_hours: numberIn('job-budget'),
    geofence_radius_m: numberIn('job-radius'),
    customer_name: entered('jb-gc') || null,
    customer_id: $('jb-gc')!.dataset.custId || null,
    ...(entered('jb-contract') && { contract_value: numberIn('jb-contract') ?? 0 }),
    status: entered('jb-status'),
    start_date: entered('jb-start') || null,
    target_completion_date: entered('jb-target') || null,
    notes: entered('jb-notes') || null,
    ...(kind && { trade_service_id: kind, trade_key: WF.workType?.byId(kind)?.trade_key, classified_by: 'human' }),
  })
  if (error) return say('job-msg', explain(error.message), 'err')
  id = uuid()
  logAudit('project', 'created', stored, name)
  notifyAssign(data?.people.get(lead), business, name, address)
  form.reset()
  customer?.clear()
  fold(false)
  say('job-msg', lead ? 'Job added ✓ — notifying the crew lead' : 'Job added ✓', 'ok')
  window.scrollTo(0, 0)
  void window.__reloadTeam?.()
  await projects.load()
}
