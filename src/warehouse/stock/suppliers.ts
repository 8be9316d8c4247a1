/*
 * Shows the suppliers in one table and, in a second, the materials with a choice of supplier for
 * each, and saves changes to both. The view's read fetches the two lists and its draw puts them on
 * the page. Buttons and selects carry a data-do that matches a handler in respond, and their row
 * carries the id. After a successful save the handlers change the loaded lists in place and mostly
 * redraw from them without reading again, so those lists have to follow what was stored.
 */
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { hasChanged } from '../../core/has-changed'
import { draw, html, type Markup } from '../../core/html'
import { $, say } from '../../core/page'
import { delayed } from '../../core/pause'
import { saveNew } from '../../core/save-new'
import { toast } from '../../core/toast'
import { type View, view } from '../../core/view'
import { type Listed, listMaterials, type Material, noteUnder, readSuppliers, type Supplier } from './goods'

/** Who sells to the business, and some of what it buys. */
interface Market extends Listed {
  suppliers: Supplier[]
}

/**
 * Read from the field at each call, so that reading and drawing go by the text that stands there
 * at that moment.
 */
const wanted = () => $<HTMLInputElement>('wh-sup-search')!.value

/** Who sells to the business, and what is ordered from whom. */
export const suppliers: View<Market> = view<Market>({
  id: 'wh-suppliers',
  unread: 'Your suppliers could not be loaded.',
  async read(business) {
    // Both are read side by side, and if one fails, so does the whole reading. The search text
    // goes to the materials only, because each material's select needs the suppliers whatever is
    // searched.
    const [known, listed] = await Promise.all([readSuppliers(business), listMaterials(business, wanted())])
    return { suppliers: known, ...listed }
  },
  draw(goods) {
    const none = html`<tr data-nohit><td colspan="5">No suppliers yet — add one above.</td></tr>`
    draw($('wh-sup-list'), goods.suppliers.length ? html`${goods.suppliers.map(supplierRow)}` : none)
    drawMap(goods)
  },
  blank: () => $('wh-sup-list')!.replaceChildren(),
  respond: {
    edit,
    remove,
    async assign(id, { materials }, control) {
      const select = control as HTMLSelectElement
      // The option with the dash has an empty value, which becomes null and takes the supplier
      // away.
      const chosen = select.value || null
      const material = materials.find((material) => material.id === id)!
      // Asks for the ids of the changed rows, because an update that matches no row reports no
      // error. hasChanged gets the answer to tell the two apart.
      const answer = await supa.from('materials').update({ preferred_supplier_id: chosen }).eq('id', id).select('id')
      if (answer.error) toast(`Couldn't save: ${explain(answer.error.message)}`)
      else if (await hasChanged(answer)) material.preferred_supplier_id = chosen
      // Runs after a failure too, and puts the select back to the supplier the material still has
      // in the loaded list.
      select.value = material.preferred_supplier_id ?? ''
    },
  },
  wire() {
    const form = $<HTMLFormElement>('wh-sup-form')!
    form.addEventListener('submit', (event) => {
      event.preventDefault()
      void busy(form.querySelector('.btn'), () => add(form))
    })
    $('wh-sup-search')!.addEventListener('input', delayed(suppliers.load, 150))
  },
})

/**
 * Made before the save and kept when it fails, so that another try sends the same id and a
 * supplier whose answer got lost can be recognised.
 */
let id = uuid()

async function add(form: HTMLFormElement): Promise<void> {
  const value = (name: string) => $<HTMLInputElement>(`wh-sup-${name}`)!.value.trim()
  if (!value('name')) return say('wh-sup-msg', 'Enter a supplier name.', 'err')
  const entered = {
    name: value('name'),
    email: value('email') || null,
    phone: value('phone') || null,
    account_number: value('account') || null,
  }
  const saved = await saveNew('suppliers', { id, employer: suppliers.business, ...entered })
  if (saved.error) return say('wh-sup-msg', `Couldn't add: ${explain(saved.error.message ?? '')}`, 'err')
  // The lists may not be loaded, in which case the supplier is stored all the same and just not
  // added here.
  suppliers.data?.suppliers.push({ id: saved.id, ...entered })
  suppliers.data?.suppliers.sort((one, other) => one.name.localeCompare(other.name))
  // Replaced only after success: the next supplier is another row and needs its own id.
  id = uuid()
  form.reset()
  say('wh-sup-msg', 'Added ✓', 'ok')
  suppliers.redraw()
}

/** Two messages ask for an address that somebody left out at first. */
async function edit(id: string, { suppliers: all }: Market): Promise<void> {
  const supplier = all.find((one) => one.id === id)!
  const { name, email, phone, account_number } = supplier
  await openDialog({
    title: `Supplier: ${name}`,
    fields: [
      { name: 'name', label: 'Supplier', value: name, required: true },
      { name: 'email', label: 'Email', type: 'email', value: email },
      { name: 'phone', label: 'Phone', type: 'tel', value: phone },
      { name: 'account_number', label: 'Account #', value: account_number },
    ],
    async save(entered) {
      // Text is trimmed and nothing becomes null, the form in which missing values are held.
      // Otherwise an untouched empty email, '' against null, would count as a change.
      const typed = Object.entries(entered).map(([field, text]) => [field, text.trim() || null])
      // Sends only the fields that differ: if just the phone was typed anew, the update holds
      // phone alone and leaves alone what somebody else changed in the other fields meanwhile.
      const changed = Object.fromEntries(typed.filter(([field, text]) => text !== supplier[field as keyof Supplier]))
      if (!Object.keys(changed).length) return
      const { data, error } = await supa.from('suppliers').update(changed).eq('id', id).select('id')
      if (error) return `Couldn't save: ${explain(error.message)}`
      // An update that no row allows comes back without an error but with an empty list.
      if (!data.length) return "This supplier wasn't changed: you may only look here."
      // supplier is the very object in the loaded list, so this changes the list too. The name may
      // be new, hence the sorting.
      Object.assign(supplier, changed)
      all.sort((one, other) => one.name.localeCompare(other.name))
      suppliers.redraw()
    },
  })
}

async function remove(gone: string, goods: Market): Promise<void> {
  const confirmed = await openDialog({
    title: 'Remove this supplier?',
    note: `${goods.suppliers.find(({ id }) => id === gone)!.name}\nMaterials pointing to it just become unassigned.`,
    okText: 'Remove',
    danger: true,
  })
  if (!confirmed) return
  // The row stays in the database and is only marked as inactive.
  const answer = await supa.from('suppliers').update({ active: false }).eq('id', gone).select('id')
  if (answer.error) return toast(`Couldn't remove: ${explain(answer.error.message)}`)
  if (!(await hasChanged(answer))) return
  goods.suppliers.splice(
    goods.suppliers.findIndex((supplier) => supplier.id === gone),
    1,
  )
  // The loaded materials have to let go of the supplier as well, because its option is gone from
  // the selects after the redraw.
  for (const material of goods.materials) {
    if (material.preferred_supplier_id === gone) material.preferred_supplier_id = null
  }
  suppliers.redraw()
}

function supplierRow({ id, name, email, phone, account_number }: Supplier): Markup {
  return html`<tr data-id="${id}"><td><b data-no-tr>${name}</b></td>
    <td>${email || '—'}</td>
    <td>${phone || '—'}</td>
    <td>${account_number || '—'}</td>
    <td><div class="acts"><button type="button" class="mini" data-do="edit" aria-label="Edit supplier ${name}">Edit</button>
      <button type="button" class="mini danger" data-do="remove" title="Remove supplier" aria-label="Remove supplier ${name}"><i data-ic=trash></i></button></div></td></tr>`
}

function drawMap(goods: Market): void {
  const note = noteUnder(goods, wanted(), 'No materials yet.')
  draw(
    $('wh-sup-map'),
    html`${goods.materials.map((material) => materialRow(material, goods))}
      ${note && html`<tr data-nohit><td colspan="2">${note}</td></tr>`}`,
  )
}

/**
 * If no option is marked as selected, the browser shows the first, so a material without a
 * supplier gets the dash.
 */
function materialRow({ id, name, unit, preferred_supplier_id }: Material, { suppliers }: Market): Markup {
  return html`<tr data-id="${id}"><td><span data-no-tr>${name}</span>${unit && html` <span class="muted">(${unit})</span>`}</td>
    <td><select data-do="assign" aria-label="Supplier of ${name}"><option value="">—</option>
      ${suppliers.map((supplier) => html`<option value="${supplier.id}"${supplier.id === preferred_supplier_id && html` selected`}>${supplier.name}</option>`)}
    </select></td></tr>`
}
