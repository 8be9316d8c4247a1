/*
 * Turns a scanned barcode into one stock movement after another. The lists of materials and jobs
 * are read first and kept in memory between scans; then the camera runs, and a code that it finds
 * opens a dialog for the action, job, quantity and place. Saving checks the entries in the dialog,
 * hands the movement to the sync queue and closes the dialog, after which the next scan may start
 * the round again.
 */
import { withUnit } from '../../business/materials/materials'
import { busy } from '../../core/busy'
import { offerAmong } from '../../core/choices'
import { supa } from '../../core/client'
import { scanBarcode } from '../../core/device/barcode'
import { uuid } from '../../core/device/ids'
import { explain } from '../../core/failure'
import { html } from '../../core/html'
import { showModal } from '../../core/modal'
import { hasGoodNumbers } from '../../core/number-fields'
import { say } from '../../core/page'
import { rightNow } from '../../core/right-time'
import { qCall } from '../../core/sync/write'
import { newsAt } from '../../core/up-to-date'
import { entryIn, KINDS } from '../stock/kinds'
import type { Location } from './card'

interface Material {
  id: string
  name: string
  unit: string | null
  barcode: string | null
}

interface Lists {
  materials: Material[]
  jobs: { id: string; name: string }[]
}

/** What the job of a movement is asked for as. What is put back comes off the job that it was taken for. */
const JOB = { issue: "Job (what it's for)", receive: 'Job (where it comes back from)' }

/** Whoever scans one thing after another doesn't wait for the lists each time. */
const LASTING = 60_000
/**
 * Shared by all scans while the page lives. `since` comes from performance.now(), so changing the
 * device's clock doesn't age it.
 */
let lists: (Lists & { since: number }) | undefined

/**
 * Answers from memory while the lists are both newer than newsAt() and under a minute old: read at
 * 10,000 ms, they serve until just before 70,000. When either call fails, the earlier pair is used
 * whole, with its old `since`, so the next scan tries to read again. Without an earlier pair it
 * throws.
 */
async function readLists(): Promise<Lists> {
  if (lists && lists.since > newsAt() && performance.now() - lists.since < LASTING) return lists
  const [materials, jobs] = await Promise.all([supa.rpc('wh_materials'), supa.rpc('wh_jobs')])
  const error = materials.error ?? jobs.error
  if (error && lists) return lists
  if (error) throw new Error(error.message)
  lists = { materials: materials.data, jobs: jobs.data, since: performance.now() }
  return lists
}

/** Scans goods and records that they were taken or put back, one after another. */
export async function scanAndMove(locations: Location[], home: string | null): Promise<void> {
  // Before the camera, so that a first reading that fails ends here and nobody scans for nothing.
  // A scan without a code ends the round quietly.
  const known = await readLists()
  const code = await scanBarcode()
  if (code) openMove(code, known, locations, home)
}

/**
 * A known code fixes the material, and the dialog only shows its name. For an unknown one the
 * dialog has a field to pick it from.
 */
function openMove(code: string, known: Lists, locations: Location[], home: string | null): void {
  const { materials, jobs } = known
  const hit = materials.find(({ barcode }) => barcode === code)
  const pick = html`<div class="field"><label for="wh-mv-material">Material — code "${code}" not recognized, pick it</label>
    <select id="wh-mv-material"></select></div>`
  const dialog = showModal(html`<section class="dlg rising">
    <header><h2><i data-ic=box></i>Move stock</h2><button type="button" class="btn bare" data-cancel>Close</button></header>
    ${hit ? html`<p><b data-no-tr>${hit.name}</b>${hit.unit && ` (${hit.unit})`}</p>` : pick}
    <div class="field"><label for="wh-mv-action">Action</label><select id="wh-mv-action" name="kind">
      <option value="issue">${KINDS.issue.crew}</option><option value="receive">${KINDS.receive.crew}</option></select></div>
    <div class="field"><label for="wh-mv-job">${JOB.issue}</label><select id="wh-mv-job" name="job"></select></div>
    <div class="field"><label for="wh-mv-qty">Quantity</label><input id="wh-mv-qty" name="qty" min="0" inputmode="decimal" placeholder="e.g. 5"></div>
    <div class="field"><label for="wh-mv-loc">Location</label><select id="wh-mv-loc">
      ${locations.map(({ id, name }) => html`<option value="${id}"${id === home && html` selected`}>${name}</option>`)}</select></div>
    <div class="field"><label for="wh-mv-note">Note (optional)</label><input id="wh-mv-note" name="note" placeholder="Field scan" autocomplete="off"></div>
    <footer><p class="msg" role="status"></p>
      <button type="button" class="btn quiet" data-next>Save &amp; scan next</button>
      <button type="button" class="btn" data-save>Save move</button></footer>
  </section>`)
  const select = (name: string) => dialog.querySelector<HTMLSelectElement>(`#wh-mv-${name}`)
  const named = materials.map((material) => ({ id: material.id, name: withUnit(material) }))
  // Neither list is waited for, so the dialog can be used at once; a failure only reaches the
  // console. The material field is null here when the code was recognized.
  offerAmong(select('material'), named, { label: 'Materials', none: 'Choose…' }).catch(console.warn)
  offerAmong(select('job'), jobs, { label: 'Jobs', none: '— no job —' }).catch(console.warn)
  // A slip of the finger beside it loses nothing.
  dialog.setAttribute('closedby', 'closerequest')
  // Gives an empty string for a field that isn't drawn, so the checks below treat it like one left
  // empty.
  const value = (name: string) => dialog.querySelector<HTMLInputElement>(`#wh-mv-${name}`)?.value.trim() ?? ''
  const kindNow = () => entryIn(dialog).kind as keyof typeof JOB
  dialog.querySelector('#wh-mv-action')!.addEventListener('change', () => {
    dialog.querySelector('[for="wh-mv-job"]')!.textContent = JOB[kindNow()]
  })

  // Answers true only once the movement is recorded or queued. Each refusal leaves the dialog open
  // with what was entered.
  const save = async (): Promise<boolean> => {
    const line = dialog.querySelector('.msg')
    const refuse = (fault: string) => {
      say(line, fault, 'err')
      return false
    }
    if (!hasGoodNumbers(dialog)) return false
    const p_material = hit?.id ?? value('material')
    const { kind, quantity, job, note } = entryIn(dialog)
    if (!p_material) return refuse('Pick a material.')
    // Written as a negation so that NaN is refused as well as zero and less. The direction then
    // comes from `way` alone.
    if (!(quantity > 0)) return refuse('Enter a quantity greater than zero.')
    if (!value('loc')) return refuse('Pick a location.')
    say(line, 'Saving…')
    const p_id = uuid()
    const move = {
      p_id,
      p_at: rightNow().toISOString(),
      p_material,
      p_location: value('loc'),
      p_delta: KINDS[kind].way * quantity,
      p_kind: kind,
      p_job: job,
      p_note: note,
    }
    // Without signal it waits on the phone: nobody has to enter it again, and nobody can count it twice.
    const { error } = await qCall('wh_scan_move', move, p_id)
    if (error) return refuse(explain(error.message))
    dialog.close()
    return true
  }
  // `then` runs only after a successful save, when this dialog is already closed, so the next scan
  // doesn't open over it.
  const press = (button: string, then?: () => unknown) => {
    const control = dialog.querySelector<HTMLElement>(`[${button}]`)!
    control.addEventListener('click', async () => {
      // Either button saves the one movement.
      if (dialog.querySelector('[aria-busy="true"]')) return
      if (await busy(control, save)) then?.()
    })
  }
  press('data-save')
  press('data-next', () => scanAndMove(locations, home))
}
