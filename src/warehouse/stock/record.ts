import { offerJobs } from '../../business/jobs/choices'
import { offerMaterials } from '../../business/materials/choices'
import { busy } from '../../core/busy'
import { $, say } from '../../core/page'
import { type View, view } from '../../core/view'
import { changeOf } from './change'
import { moveStock } from './movement'
import { scan } from './scan'
import { refresh, shelves, unready } from './shelves'

const ANY_JOB = { none: '—', ended: 'Closed jobs' }

const DONE: Record<string, string> = {
  receive: 'Received ✓',
  issue: 'Issued ✓',
  return: 'Returned ✓',
  adjust: 'Adjusted ✓',
}

/** The form for goods that come, go, come back or were counted. */
export const record: View<true> = view<true>({
  id: 'wh-record',
  unread: 'Your materials and jobs could not be loaded.',
  async read(business) {
    const select = (name: string) => $<HTMLSelectElement>(`wh-${name}`)
    await Promise.all([
      offerMaterials(select('material'), business),
      offerJobs(select('job'), business, ANY_JOB),
      offerJobs(select('add-job'), business, ANY_JOB),
    ])
    return true
  },
  draw() {},
  respond: { scan: () => scan(record.business) },
  wire() {
    const form = $('wh-form')!
    form.addEventListener('submit', (event) => {
      event.preventDefault()
      void busy(form.querySelector('.btn'), save)
    })
  },
})

const field = (name: string) => $<HTMLInputElement>(`wh-${name}`)!

async function save(): Promise<void> {
  const [p_material, action] = [field('material').value, field('action').value]
  const [job, p_note] = [field('job').value || null, field('note').value.trim() || null]
  const p_location = shelves.data?.here?.location_id
  const refuse = (fault: string) => say('wh-msg', fault, 'err')
  const missing = unready()
  if (missing) return refuse(missing)
  if (!p_location) return refuse('Add a location first.')
  if (!p_material) return refuse('Pick a material.')
  const change = await changeOf({ action, material: p_material, quantity: Number(field('qty').value) || 0, job })
  if (typeof change === 'string') return refuse(change)
  const goods = { p_material, p_location, p_note }
  const fault =
    action === 'return'
      ? await moveStock('stock_return', { ...goods, p_job: job!, p_qty: change })
      : await moveStock('stock_move', {
          ...goods,
          p_delta: change,
          p_kind: action,
          p_job: action === 'issue' ? job : null,
          p_unit_cost: action === 'receive' ? Number(field('cost').value) || null : null,
        })
  if (fault) return refuse(`Couldn't save: ${fault}`)
  const issued = action === 'issue' && job && ' — cost added to the job; the office reviews it under Costing.'
  const returned = action === 'return' && " — the job's material cost is reduced."
  say('wh-msg', `${DONE[action]}${issued || returned || ''}`, 'ok')
  for (const name of ['qty', 'note', 'cost']) field(name).value = ''
  await refresh()
}
