import { logAudit } from '../../../business/audit'
import { otherInvoices } from '../../../business/billed-before'
import { whenWritten } from '../../../business/customers/customers'
import { customerIn, customerOf } from '../../../business/customers/whom'
import { supa } from '../../../core/client'
import { uuid } from '../../../core/device/ids'
import { openDialog } from '../../../core/dialog'
import { explain } from '../../../core/failure'
import { money, today10 } from '../../../core/format'
import { WF } from '../../../core/namespace'
import { hasGoodNumbers } from '../../../core/number-fields'
import { $, say } from '../../../core/page'
import type { Project } from '../project'
import { actions, parts, projects } from '../projects'
import { billedOf, current, currentId, telling } from './current'
import { _jdSetTab, fields } from './open'
import { sections } from './section'
import { changesTo, type Entered, shownOf } from './stage-fields'
import { lookForOthers, noteShown, seenNow } from './written-over'

/** Where each field of the project is typed. */
const INPUTS: Record<keyof Entered, string> = {
  phase: 'jd-phase',
  progress: 'jd-progress',
  contract_value: 'jd-contract',
  customer_name: 'jd-customer',
  warranty_start: 'jd-wstart',
  warranty_months: 'jd-wmonths',
  status: 'jd-status',
  target_completion_date: 'jd-target',
  notes: 'jd-notes',
}
const inputs = Object.entries(INPUTS) as [keyof Entered, string][]
const inputOf = (id: string) => $<HTMLInputElement | HTMLSelectElement>(id)!

/** The project as the form shows it. */
let filled: Project | undefined

fields.push(loadProjMeta)
// What was typed and not saved is gone when somebody comes back.
sections.push({ open: () => void (filled = undefined) })
parts.push({
  wire: () =>
    WF.mountCustomerPicker?.($<HTMLInputElement>('jd-customer'), {
      owner: () => projects.business,
      written: (name) => whenWritten(filled, name),
    }),
})

/** Fills in the project's fields. What somebody has typed stays until it was `sent`. */
function loadProjMeta(project: Project, sent?: Entered): void {
  const before = filled?.id === project.id ? shownOf(filled) : null
  const shown = shownOf(project)
  for (const [field, id] of inputs) {
    const input = inputOf(id)
    if (before && ![before[field], sent?.[field]].includes(input.value)) continue
    if (before && !sent && field === 'customer_name' && isRepicked()) continue
    // What the page fills in is no text that somebody has typed and not sent.
    Object.assign(input, { value: shown[field], defaultValue: shown[field] })
    noteShown(field, project)
    if (field === 'customer_name') input.dataset.custId = project.customer_id ?? ''
  }
  filled = project
  const done = Math.min(100, Math.max(0, Number(project.progress) || 0))
  $('jd-bar')!.style.setProperty('--v', `${done}%`)
  const { amount, unbilled, drawn } = billedOf(project)
  const agreed = Number(project.contract_value)
  // Without a contract each invoice was priced by itself. One that was lowered may be less than what was drawn by then.
  const asked = agreed ? Math.max(drawn, agreed - unbilled) : amount
  const [contract, billed, draw] = [agreed, asked, toDraw(project)].map(money)
  $('jd-draw')!.textContent =
    `Contract ${contract} · billed to date ${billed} · bill up to current progress (${project.progress ?? 0}%): ${draw}`
  void tellOthers(project.id)
}

const toDraw = (project: Project) => billedOf(project).to_draw

async function tellOthers(project: string): Promise<void> {
  const others = await otherInvoices(project)
  if (currentId() === project) $('jd-draw-others')!.textContent = others
}

const entered = () =>
  Object.fromEntries(inputs.map(([field, id]) => [field, inputOf(id).value])) as Record<keyof Entered, string>

Object.assign(actions, {
  save: () => store('jd-msg', {}, 'Saved ✓'),
  closeout: () => store('jd-close-msg', { closed: true }, 'Project marked complete ✓'),
  draw: billProgress,
})

/** The customer that the field names: the one chosen, else the one of that name, who is made if need be. */
const customerMeant = (project: Project) =>
  customerIn(inputOf('jd-customer'), projects.business, project, project.progress_token ? 'jobs' : false)

/** Whether somebody else was picked than the project names, perhaps of the same name. */
const isRepicked = () => ![undefined, '', filled?.customer_id].includes(inputOf('jd-customer').dataset.custId)

async function store(line: string, more: Partial<Project>, done: string): Promise<void> {
  // What can't be stored may stand in a pane that isn't shown.
  if (!inputOf('jd-wmonths').validity.valid) _jdSetTab('draws')
  if (!filled || !inputs.every(([, id]) => hasGoodNumbers(inputOf(id).parentElement!))) return
  const { id, name } = filled
  const tell = telling(line, filled)
  const [sent, seen] = [entered(), seenNow()]
  const changes: Partial<Project> = { ...changesTo(filled, sent), ...more }
  say(line)
  // Its extra work and its last invoices are billed to the same customer.
  if (changes.customer_name !== undefined || isRepicked() || more.closed) {
    const meant = await customerMeant(filled)
    if (meant === undefined) return
    changes.customer_id = meant
  }
  tell('Saving…')
  if (Object.keys(changes).length) {
    const { fault: unread, others } = await lookForOthers(id, changes, seen)
    if (unread) return tell(unread, 'err')
    if (others) {
      tell(others, 'err')
      return projects.load()
    }
    const { data, error } = await supa.from('jobs').update(changes).eq('id', id).select('id')
    const fault = error
      ? explain(error.message)
      : !data.length && "The project was deleted meanwhile, or you don't have the right to change it."
    if (fault) return tell(fault, 'err')
    logAudit('project', 'updated', id, name)
    // The form shows what was stored, which may be less than what was typed.
    if (filled?.id === id) loadProjMeta({ ...filled, ...changes }, sent)
  }
  tell(done, 'ok')
  await projects.load()
}

/** The invoice of the next draw has its id already: pressed again after a lost answer, it is the same one. */
let next = { project: '', invoice: '' }

async function billProgress(): Promise<void> {
  const project = current()
  if (!project) return say('jd-draw-msg', 'This project no longer exists. Reload the page.', 'err')
  // An answer may have got lost: then it is on the next one already.
  if (!toDraw(project) && next.project !== project.id) {
    return say('jd-draw-msg', 'Nothing new to bill — raise the progress % or contract value first.', 'err')
  }
  const { id, name, customer_id, customer_name } = project
  const customer = customer_name || (await askForCustomer(name))
  if (!customer) return
  const named = { name: customer, picked: (customer_name && customer_id) || '', paper: project, out: false }
  const p_customer = await customerOf({ business: projects.business, ...named })
  if (p_customer === undefined) return
  if (next.project !== id) next = { project: id, invoice: uuid() }
  const tell = telling('jd-draw-msg', project)
  tell('Saving…')
  const { data, error } = await supa.rpc('draw_progress', {
    p_job: id,
    p_invoice: next.invoice,
    p_issued_on: today10(),
    p_customer_name: customer,
    p_shown: toDraw(project),
    p_customer,
  })
  if (error) tell(explain(error.message), 'err')
  else {
    next.project = ''
    tell(`Draft draw invoice ${data.number} for ${money(data.amount)} created ✓ — finish it in Invoices.`, 'ok')
    void window.__reloadInvoices?.()
  }
  await projects.load()
}

async function askForCustomer(project: string): Promise<string | undefined> {
  const entered = await openDialog({
    title: 'Bill progress draw',
    note: `${project}. Who should this progress-draw invoice be billed to? (Set the project customer under Closeout to skip this next time.)`,
    fields: [{ name: 'customer', label: 'Customer name', required: true }],
    okText: 'Continue',
  })
  return entered?.customer.trim()
}
