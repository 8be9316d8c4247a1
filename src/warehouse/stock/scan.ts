/*
 * Takes a scanned barcode to the material that carries it and records one movement of that
 * material. A code that nothing carries can be assigned to the material selected on the page; with
 * none selected, a shared catalog is asked for a name to suggest. The movement dialog saves at the
 * place that was current when it opened, then refreshes the shelves before it closes. Its second
 * button scans again and opens the same dialog for the next material, so a whole pile can be
 * worked through in a row.
 */
import { offerJobs } from '../../business/jobs/choices'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { scanBarcode } from '../../core/device/barcode'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { html } from '../../core/html'
import { showModal } from '../../core/modal'
import { hasGoodNumbers } from '../../core/number-fields'
import { $, say } from '../../core/page'
import { recordEntry } from './entry'
import { type Material, materialOf, materialWithCode } from './goods'
import { entryIn, type Kind, kindOptions } from './kinds'
import { onHandHere, refresh, sayMoved, shelves, unready } from './shelves'

/** What one press can record of the goods in somebody's hand. */
const SCANNED: Kind[] = ['receive', 'issue', 'adjust']

/** Reads a code and goes on with the material that carries it. One that nothing carries can be given to a material. */
export async function scan(business: string): Promise<void> {
  // Asked before the camera opens, so that nobody scans only to learn that the stock isn't loaded.
  const missing = unready()
  if (missing) return say('wh-msg', missing, 'err')
  const code = await scanBarcode()
  if (!code) return
  const material = await materialWithCode(business, code)
  // Not awaited, so logging doesn't delay the scan. The empty `then` is still needed: the query is
  // sent only once somebody asks for its result.
  supa.rpc('log_scan', { p_barcode: code, p_matched: Boolean(material) }).then()
  if (material) return confirmMovement(material, business)
  // Reached only when no material has the code. A selected material takes precedence over the
  // catalog, which is asked only if there is none.
  const chosen = await materialOf($<HTMLSelectElement>('wh-material')!.value)
  if (chosen) return offerCode(chosen, code)
  const { data } = await supa.rpc('lookup_global_sku', { p_barcode: code })
  const known = (data as { name?: string } | null)?.name
  const hint = known
    ? `Global catalog: “${known}” — add it as a material, then re-scan to assign.`
    : 'Pick a material first to assign this code to it.'
  say('wh-msg', `${unknown(code)} ${hint}`, 'err')
}

const unknown = (code: string) => `No material carries the code "${code}".`

async function offerCode(material: Material, code: string): Promise<void> {
  const title = `${unknown(code)}\n\nAssign it to the selected material "${material.name}" now?`
  if (!(await openDialog({ title, okText: 'Continue' }))) return
  // The id is asked back because an update that the access rules filter out gives no error, just
  // no rows.
  const { data, error } = await supa.from('materials').update({ barcode: code }).eq('id', material.id).select('id')
  // Three outcomes: an error is explained, an empty answer becomes the sentence about looking
  // only, and one row gives false, so the code counts as saved.
  const fault = error ? explain(error.message) : !data?.length && 'you may only look here.'
  if (fault) return say('wh-msg', `Couldn't save the code: ${fault}`, 'err')
  say('wh-msg', `🏷️ Code assigned to ${material.name} — scan it next time to jump straight here.`, 'ok')
}

/** One movement of the material in hand, confirmed with one press. */
function confirmMovement(material: Material, business: string): void {
  // Held for as long as the dialog is open. The movement goes to the place named in the dialog,
  // even if another is shown by then.
  const { here } = shelves.data ?? {}
  // The action chosen on the page carries over if it can be scanned; any other kind falls back to
  // "issue".
  const before = $<HTMLSelectElement>('wh-action')!.value as Kind
  const dialog = showModal(html`<section class="dlg rising">
    <h2 data-no-tr>${material.name}</h2>
    <p class="note">At <b data-no-tr>${here?.name ?? '—'}</b> · on hand: ${onHandHere(material.id)} ${material.unit}</p>
    <div class="field"><label for="wh-scan-action">Action</label><select id="wh-scan-action" name="kind">
      ${kindOptions(SCANNED, SCANNED.includes(before) ? before : 'issue')}</select></div>
    <div class="field"><label for="wh-scan-qty">Qty</label><input id="wh-scan-qty" name="qty" value="1" min="0" inputmode="decimal" autofocus></div>
    <div class="field" data-for="issue"><label for="wh-scan-job">Job (for issue)</label><select id="wh-scan-job" name="job"></select></div>
    <div class="field" data-for="receive"><label for="wh-scan-cost">Unit cost (optional)</label><input id="wh-scan-cost" name="cost" placeholder="$/unit" min="0" inputmode="decimal"></div>
    <footer><p class="msg" role="status"></p>
      <button type="button" class="btn quiet" data-cancel>Cancel</button>
      <button type="button" class="btn quiet" data-next>✓ &amp; scan next</button>
      <button type="button" class="btn" data-confirm>✓ Confirm</button></footer>
  </section>`)
  // The dialog is usable before the jobs arrive. If they can't be read, the rest of it still works
  // and the fault goes to the console.
  offerJobs(dialog.querySelector<HTMLSelectElement>('#wh-scan-job'), business, {
    none: '—',
    ended: 'Closed jobs',
  }).catch(console.warn)
  // A slip of the finger beside it loses nothing.
  dialog.setAttribute('closedby', 'closerequest')
  // Shows the job only for "issue" and the cost only for "receive"; "adjust" hides both.
  const offer = () => {
    const { kind } = entryIn(dialog)
    for (const field of dialog.querySelectorAll<HTMLElement>('[data-for]')) field.hidden = field.dataset.for !== kind
  }
  // Run once by hand, since setting the first choice in the markup fires no change event.
  offer()
  dialog.querySelector('#wh-scan-action')!.addEventListener('change', offer)
  dialog.querySelector<HTMLInputElement>('#wh-scan-qty')!.select()

  // Answers true only once the movement is recorded. Each refusal leaves the dialog open with its
  // entries, so they can be corrected and sent again.
  const confirm = async (): Promise<boolean> => {
    const line = dialog.querySelector('.msg')
    const refuse = (fault: string) => {
      say(line, fault, 'err')
      return false
    }
    if (!here) return refuse('No location selected.')
    if (!hasGoodNumbers(dialog)) return false
    say(line, 'Saving…')
    // The note comes after the spread, so it replaces whatever note the entry holds.
    const { fault } = await recordEntry(material.id, here.location_id, { ...entryIn(dialog), note: 'Scanned' })
    if (fault) return refuse(fault)
    // Has to finish before `sayMoved` runs, which reads the amount on hand from the shelves;
    // otherwise it would judge the stock from before this movement.
    await refresh()
    dialog.close()
    return true
  }
  // Ties a button, found by its attribute, to `confirm` and to what follows. `then` runs only
  // after a successful save.
  const press = (button: string, then: () => unknown) => {
    const control = dialog.querySelector<HTMLElement>(`[${button}]`)!
    control.addEventListener('click', async () => {
      // Either button saves the one movement.
      if (dialog.querySelector('[aria-busy="true"]')) return
      if (await busy(control, confirm)) await then()
    })
  }
  press('data-confirm', () => sayMoved('Recorded ✓', material.id))
  press('data-next', async () => {
    const code = await scanBarcode()
    if (!code) return
    // A failed lookup is turned into null, so that the message can ask for another scan instead of
    // claiming that no material has the code.
    const next = await materialWithCode(business, code).catch(() => null)
    // Opens a fresh dialog, which reads the place and the amount on hand anew.
    if (next) confirmMovement(next, business)
    else say('wh-msg', next === null ? "The code couldn't be looked up. Scan it again." : unknown(code), 'err')
  })
}
