/*
 * Runs the form that records stock coming in, going out, coming back or being counted. Reading
 * fills the choices, wiring fills the kinds and listens for the submit, and save() takes the entry
 * through recordEntry() and reports the outcome.
 */
import { offerJobs } from '../../business/jobs/choices'
import { offerMaterials } from '../../business/materials/choices'
import { busy } from '../../core/busy'
import { draw } from '../../core/html'
import { $, say } from '../../core/page'
import { type View, view } from '../../core/view'
import { recordEntry } from './entry'
import { entryIn, KINDS, type Kind, kindOptions } from './kinds'
import { scan } from './scan'
import { refresh, sayMoved, shelves, unready } from './shelves'

const ANY_JOB = { none: '—', ended: 'Closed jobs' }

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
    // The choices go straight into the form, so there is no data to keep and draw() has nothing to
    // do.
    return true
  },
  draw() {},
  respond: { scan: () => scan(record.business) },
  wire() {
    const form = $('wh-form')!
    draw($('wh-action'), kindOptions(Object.keys(KINDS) as Kind[]))
    form.addEventListener('submit', (event) => {
      // Without this the browser would send the form itself and leave the page.
      event.preventDefault()
      void busy(form.querySelector('.btn'), save)
    })
  },
})

const field = (name: string) => $<HTMLInputElement>(`wh-${name}`)!

async function save(): Promise<void> {
  const material = field('material').value
  const place = shelves.data?.here?.location_id
  const entry = entryIn($('wh-form')!)
  // The first reason found is the one people read. The place is known to exist once nothing is
  // missing, which the place! below relies on.
  const missing = unready() || (!place && 'Add a location first.') || (!material && 'Pick a material.')
  const { fault, returned } = missing ? { fault: missing } : await recordEntry(material, place!, entry)
  if (fault) return say('wh-msg', fault, 'err')
  const issued = entry.kind === 'issue' && entry.job && ' — cost added to the job; the office reviews it under Costing.'
  // What the job never had was no cost of it.
  const reduced = Number(returned) > 0 && " — the job's material cost is reduced."
  const done = `${KINDS[entry.kind].done}${issued || reduced || ''}`
  say('wh-msg', done, 'ok')
  // Material, kind and job stay as they are, so that the next entry for the same job needs little
  // typing.
  for (const name of ['qty', 'note', 'cost']) field(name).value = ''
  await refresh()
  // Comes after the refresh has finished, with the material that was picked when saving began.
  sayMoved(done, material)
}
