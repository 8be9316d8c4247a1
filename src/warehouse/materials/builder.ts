/*
 * Opens the dialog in which a purchase order is written or a draft changed, and saves it in
 * stages. savePO checks the fields, looks up the materials' ids, has store write the order row,
 * replaces the lines and, when sending, commits the order. id, isStored, version and sent live as
 * long as the dialog, so a second press after a failure goes on with the same order. buyer belongs
 * to the whole module, because the material suggestions are set up once, before any dialog opens.
 */
import { actingPerson, logAdmin } from '../../business/audit'
import { offerJobs } from '../../business/jobs/choices'
import { IN_USE, materials, materialsNamed } from '../../business/materials/materials'
import { busy } from '../../core/busy'
import { changesTo } from '../../core/changes'
import { supa } from '../../core/client'
import { put } from '../../core/controls'
import { uuid } from '../../core/device/ids'
import { explain, isConnectionLost } from '../../core/failure'
import { money } from '../../core/format'
import { html } from '../../core/html'
import { showModal } from '../../core/modal'
import { hasGoodNumbers } from '../../core/number-fields'
import { say } from '../../core/page'
import { saveNew } from '../../core/save-new'
import { suggestWherever } from '../../core/suggestions'
import { readSuppliers } from '../stock/goods'
import { itemRows } from './item-rows'
import { commitOrder, type Order, tellOrdered } from './order'
import { totalOf } from './request'

const GONE =
  'somebody changed, sent or deleted this order meanwhile, or you may only look here. Close this and open it again from the list.'
const SUGGESTED = 8

interface Material {
  name: string
  unit: string | null
}

/** Whose materials the order's lines find. */
let buyer = ''

suggestWherever<Material>('.po-builder [name=name]', {
  label: 'Materials',
  pause: 100,
  searchOnEntry: false,
  // An empty field and a failed search both give null. Names can be typed by hand as well, so a
  // search that fails must not hold up the order.
  find: async (text) =>
    text ? materials.find(buyer, ['name', 'unit'], { text, most: SUGGESTED, where: IN_USE }).catch(() => null) : null,
  option: ({ name, unit }) => html`${name}${unit && html` <small>${unit}</small>`}`,
  choose({ name, unit }, field) {
    field.value = name
    const counted = field.closest('tr')!.querySelector<HTMLInputElement>('[name=unit]')!
    // Fills the unit only where none is typed: "box" stays although the material is kept in "ea".
    counted.value ||= unit ?? ''
  },
})

/** Writes an order to a supplier, or changes one that is still a draft. `saved` runs when the queue has to be read again. */
export async function openPOBuilder(business: string, saved: () => Promise<unknown>, order?: Order): Promise<void> {
  // The suggestions read this at the time of typing, so it has to be set before the dialog can be
  // typed in.
  buyer = business
  const suppliers = await readSuppliers(business)
  const { vendor, job_id, supplier_id, expected_date, notes, po_number } = order ?? {}
  const dialog = showModal(html`<section class="dlg po-builder">
    <h2><i data-ic=box></i>${order ? `Edit purchase order ${po_number ?? ''}` : 'New purchase order'}</h2>
    <p class="note">Order materials from a supplier. Save as a draft, or send it — sending marks it ordered and posts the cost to your expenses. <b>Into stock</b> lines reach a job's cost when they're issued; <b>Direct to job</b> lines when you confirm delivery.</p>
    <div class="grid pairs">
      <div class="field w2"><label for="pob-supplier">Supplier</label><select id="pob-supplier"><option value="">— choose a supplier —</option>
        ${suppliers.map(({ id, name }) => html`<option value="${id}">${name}</option>`)}</select></div>
      <div class="field w2"><label for="pob-vendor">Vendor name</label><input id="pob-vendor" placeholder="Auto-fills from supplier" autocomplete="off" value="${vendor}"></div>
      <div class="field w2"><label for="pob-job">Job (optional)</label><select id="pob-job"></select></div>
      <div class="field w2"><label for="pob-expected">Expected date</label><input type="date" id="pob-expected" value="${expected_date}"></div>
    </div>
    <div class="field"><label for="pob-notes">Notes (optional)</label><input id="pob-notes" placeholder="Delivery instructions, quote #, etc." autocomplete="off" value="${notes}"></div>
    <table class="lines nocard order-lines">
      <thead><tr><th>Item</th><th class="q num">Qty</th><th class="q">Unit</th><th class="r num">Unit cost</th><th class="m">Goes</th><th class="num">Amount</th><td class="d"></td></tr></thead>
      <tbody id="pob-items"></tbody>
    </table>
    <p class="sum"><button type="button" class="btn quiet" id="pob-add"><i data-ic=add></i>Add line</button> <span>Total <b id="pob-total"></b></span></p>
    <footer><p class="msg" role="status"></p>
      <button type="button" class="btn quiet" data-cancel>Cancel</button>
      <button type="button" class="btn quiet" id="pob-save">Save draft</button>
      <button type="button" class="btn" id="pob-send"><i data-ic=send></i>Save &amp; send</button></footer>
  </section>`)
  const field = (name: string) => dialog.querySelector<HTMLInputElement>(`#pob-${name}`)!
  // A blank field becomes null, so clearing a date or a note also clears it in the stored order.
  const value = (name: string) => field(name).value.trim() || null
  const message = dialog.querySelector('.msg')
  // A supplier that is no longer among those read can't be selected, so the choice falls back to
  // none. The vendor name of the order stays as it was.
  field('supplier').value = suppliers.some(({ id }) => id === supplier_id) ? supplier_id! : ''
  put('pob-job', job_id)
  const jobs = { none: '— no job (stock / overhead) —', ended: 'Closed jobs' }
  // Not waited for: the dialog can be used while the jobs are still loading, and a failure only
  // goes to the console.
  offerJobs(dialog.querySelector<HTMLSelectElement>('#pob-job'), business, jobs).catch(console.warn)

  const rows = itemRows(field('items'), { usual: 'stock', hasJob: () => value('job') !== null, total: field('total') })
  rows.fill(order?.items)
  if (!order?.items.length) rows.add()
  // Where a line may go depends on whether a job is chosen, which the rows ask through hasJob.
  // They have to be settled again when that changes.
  field('job').addEventListener('change', rows.settle)
  field('add').addEventListener('click', () => rows.add().querySelector('input')!.focus())
  field('supplier').addEventListener('change', () => {
    const chosen = suppliers.find(({ id }) => id === value('supplier'))
    const typed = value('vendor')
    // The name follows the supplier while it is empty or still the name of a listed one. A vendor
    // name typed by hand is kept.
    if (chosen && (!typed || suppliers.some(({ name }) => name === typed))) field('vendor').value = chosen.name
  })

  // A new order has its id before it is first sent, so every attempt from this dialog carries the
  // same one.
  let id = order?.id ?? uuid()
  let isStored = Boolean(order)
  let version = order?.version
  /** What was sent last, as long as nobody knows under which version it is stored. */
  let sent: object | undefined
  let number: string | null | undefined

  /** Writes the order itself, and says what went wrong. */
  const store = async (entered: object): Promise<string | undefined> => {
    if (!isStored) {
      // Drawn once and kept for the next attempt, so a failed save doesn't use up another number.
      // If the call itself brought none, the next press asks again.
      number ??= (await supa.rpc('next_po_number', { p_employer: business })).data
      const made = { employer: business, status: 'draft', created_by: actingPerson(), po_number: number }
      // A dialog opened anew has another number.
      const row = { id, ...made, ...entered }
      const { error, id: stored } = await saveNew('purchase_orders', row, { business, ...entered })
      if (error) return explain(error.message)
      id = stored
      isStored = true
      // No version is taken from the insert. With sent set, the next save reads the row first and
      // finds its version there.
      sent = entered
      return
    }
    // Settles whether the last write arrived. Say version 3 was known: if the row now holds what
    // was sent, its newer version is taken over; if it is still at 3, the write never arrived and
    // can be made now; other contents under another version mean somebody else was here.
    if (sent) {
      const { data: now, error } = await supa.from('purchase_orders').select('*').eq('id', id).maybeSingle()
      if (error) return explain(error.message)
      if (now && !Object.keys(changesTo<object>(now, sent)).length) version = now.version
      else if (now?.version !== version) return GONE
      sent = undefined
    }
    // Matches the row only while it is a draft in the version this dialog knows. Otherwise no row
    // is updated and the answer is an empty list without an error, which is why its length is
    // checked below.
    const { data, error } = await supa
      .from('purchase_orders')
      .update(entered)
      .eq('id', id)
      .eq('status', 'draft')
      .eq('version', version!)
      .select('version')
    if (error) {
      // Only a lost connection leaves open whether the change was stored. Any other error is an
      // answer, and the known version still holds.
      if (isConnectionLost(error.message)) sent = entered
      return explain(error.message)
    }
    if (!data.length) return GONE
    version = data[0]!.version
  }

  const savePO = async (send: boolean): Promise<void> => {
    const refuse = (text: string) => say(message, text, 'err')
    if (!hasGoodNumbers(dialog)) return
    const read = rows.read()
    const supplier = suppliers.find((one) => one.id === value('supplier'))
    const vendor = value('vendor') ?? supplier?.name
    if (!read.length) return refuse('Add at least one line item.')
    if (!vendor) return refuse('Choose a supplier or type a vendor name.')
    say(message, 'Saving…')
    const names = read.map(({ name }) => name)
    // A failure comes out as a string and a success as a map, which the next line tells apart.
    // Saving stops on a failure, since the lines would otherwise lose their link to known
    // materials.
    const known = await materialsNamed(business, names).catch((error: Error) => error.message)
    if (typeof known === 'string') return refuse(`Couldn't save: ${explain(known)}`)
    // Names are looked up in lower case, so "PEX Elbow" finds "pex elbow". An unknown name gets
    // null and is ordered all the same.
    const items = read.map((item) => ({ ...item, material_id: known.get(item.name.toLowerCase()) ?? null }))
    const amount = totalOf(items)
    // The order row goes first, because the lines are written under its id, which is certain only
    // after this.
    const fault = await store({
      supplier_id: supplier?.id ?? null,
      vendor,
      job_id: value('job'),
      expected_date: value('expected'),
      notes: value('notes'),
      items,
      amount,
    })
    if (fault) return refuse(`Couldn't save: ${fault}`)

    // The order keeps its items with cost, while the lines call takes the same figure as
    // unit_cost.
    const lines = items.map(({ cost, ...item }) => ({ ...item, unit_cost: cost }))
    const { error } = await supa.rpc('replace_po_lines', { p_po: id, p_lines: lines })
    // The dialog stays open here, so that the next press can write the order and all its lines
    // again under the same id.
    if (error && isConnectionLost(error.message)) return refuse(`Couldn't save: ${explain(error.message)}`)
    // The message belongs to the page behind the dialog, so it is kept back until the dialog has
    // closed.
    let tell = () => say('mo-q-msg', 'Saved as a draft ✓', 'ok')
    // When the lines are refused, the order isn't sent either, even if Save & send was pressed: it
    // would go out with other lines than those entered.
    if (error) {
      const unsent = send ? ' It was NOT sent to the supplier.' : ''
      const text = `The order's lines did NOT save (${explain(error.message)}). Nothing was changed — the order still has the lines it had before.${unsent}`
      tell = () => say('mo-q-msg', text, 'err')
    } else if (send) {
      try {
        const outcome = await commitOrder(id)
        tell = () => tellOrdered(outcome)
      } catch (error) {
        // The draft is stored by now although sending failed, so the queue behind the open dialog
        // is read again.
        void saved()
        return refuse(`Couldn't save: ${explain((error as Error).message)}`)
      }
    }
    void logAdmin(order ? 'edit_po' : 'create_po', 'purchase_order', id, () => `${vendor} ${money(amount)}`)
    dialog.close()
    tell()
    await saved()
  }
  const footer = dialog.querySelector<HTMLElement>('footer')!
  for (const [name, send] of [
    ['save', false],
    ['send', true],
  ] as const) {
    // One at a time, whichever was pressed.
    field(name).addEventListener(
      'click',
      () => footer.querySelector('[aria-busy]') ?? busy(field(name), () => savePO(send)),
    )
  }
}
