import { logAudit } from '../../business/audit'
import { allNamed } from '../../business/customers/customers'
import { customerIn, NOBODY_MEANT } from '../../business/customers/whom'
import { busy } from '../../core/busy'
import { textIn } from '../../core/controls'
import { uuid } from '../../core/device/ids'
import { explain } from '../../core/failure'
import { draw } from '../../core/html'
import { WF } from '../../core/namespace'
import { $, say } from '../../core/page'
import { saveNew } from '../../core/save-new'
import { element, manager } from '../manager'
import { notifyAssign } from './assigned'
import { workerOpts } from './choices'
import { closeProject } from './open/open'
import { actions, parts, projects } from './projects'

/** The project that the form is for has its id already. */
let id = uuid()
let customer: ReturnType<NonNullable<typeof WF.mountCustomerPicker>> | undefined

parts.push({
  wire,
  draw({ activeWk }) {
    const leads = element<HTMLSelectElement>('jobWorker')
    if (leads) draw(leads, workerOpts(activeWk, leads.value))
  },
})
actions.new = () => fold(true)

/** The form is alone on the page while the box behind its button is ticked. The operator's short one always shows. */
function fold(open: boolean): void {
  const box = $<HTMLInputElement>('fold-jobs')
  if (!box) return
  box.checked = open
  box.dispatchEvent(new Event('change'))
}

function wire(): void {
  customer = WF.mountCustomerPicker?.($<HTMLInputElement>('jb-gc'), { owner: () => projects.business })
  $('fold-jobs')?.addEventListener('change', ({ target }) => {
    const { checked } = target as HTMLInputElement
    $('fold-label')!.classList.toggle('open', checked)
    say(element('jobMsg'))
    if (!checked) return window.scrollTo(0, 0)
    element('jobName')!.focus()
  })
  const form = element<HTMLFormElement>('jobForm')
  form?.addEventListener('submit', (event) => {
    event.preventDefault()
    busy(form.querySelector('.btn'), () => addProject(form))
  })
  form?.addEventListener('reset', () => (id = uuid()))
}

// The menu leads here, also while a project is open.
document.addEventListener('click', ({ target }) => {
  const link = (target as Element).closest<HTMLElement>('[data-view="view-team-jobs"], [data-secs="view-team-jobs"]')
  if (!link) return
  closeProject()
  if (link.dataset.newproject === undefined) fold(false)
  else setTimeout(fold, 250, true)
})

/** A short form lacks some of the fields. */
const entered = (field = '') => textIn(field).trim()
const numberIn = (field?: string) => Number(entered(field)) || null

async function addProject(form: HTMLFormElement): Promise<void> {
  const { business, data } = projects
  const { ids } = manager
  const line = element('jobMsg')
  const name = entered(ids.jobName)
  if (!name) {
    element('jobName')!.focus()
    return say(line, 'Job name is required.', 'err')
  }
  say(line, 'Saving…')
  const lead = entered(ids.jobWorker)
  const address = entered(ids.jobAddr) || null
  const kind = entered('jb-worktype')
  await customer?.recognise()
  const field = $('jb-gc')
  // Whom nobody has on file yet, such as a general contractor, is a name alone.
  const isOnFile = field?.dataset.custId || (await allNamed(business, entered('jb-gc')).catch(() => [])).length > 1
  const customer_id = isOnFile ? await customerIn(field!, business) : null
  if (customer_id === undefined) return say(line, NOBODY_MEANT, 'err')
  const { error, id: stored } = await saveNew('jobs', {
    id,
    employer: business,
    name,
    address,
    lead_worker: lead || null,
    budget_hours: numberIn(ids.jobBudget),
    geofence_radius_m: numberIn(ids.jobRadius),
    customer_name: entered('jb-gc') || null,
    customer_id,
    ...(entered('jb-contract') && { contract_value: numberIn('jb-contract') ?? 0 }),
    status: entered('jb-status') || 'Active',
    start_date: entered('jb-start') || null,
    target_completion_date: entered('jb-target') || null,
    notes: entered('jb-notes') || null,
    ...(kind && { trade_service_id: kind, trade_key: WF.workType?.byId(kind)?.trade_key, classified_by: 'human' }),
  })
  if (error) return say(line, explain(error.message), 'err')
  logAudit('project', 'created', stored, name)
  notifyAssign(data?.people.get(lead), business, name, address)
  form.reset()
  // A reset goes back to the lead and the kind of work that were chosen when their lists were drawn last.
  for (const select of form.querySelectorAll('select')) select.selectedIndex = 0
  customer?.clear()
  fold(false)
  say(line, lead ? 'Job added ✓ — notifying the crew lead' : 'Job added ✓', 'ok')
  void window.__reloadTeam?.()
  await projects.load()
}
