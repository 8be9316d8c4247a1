/*
 * Keeps a business's list of materials in a panel that reads nothing until it is unfolded. Each
 * read takes the filter text from the page, and the rows drawn from it carry the names of the
 * handlers that change a reorder level or remove a material. A new level is written into the
 * material already in memory, while adding or removing reads the list again. The form for a new
 * one shares the panel's business, so it relies on the panel having been opened first.
 */
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { explain } from '../../core/failure'
import { hasChanged } from '../../core/has-changed'
import { draw, html, type Markup } from '../../core/html'
import { $, say } from '../../core/page'
import { delayed } from '../../core/pause'
import { saveNew } from '../../core/save-new'
import { toast } from '../../core/toast'
import { type View, view } from '../../core/view'
import { type Listed, listMaterials, type Material, noteUnder } from '../stock/goods'
import { queue } from './orders'

/** The database's code for a record that others name. */
const IN_USE = '23503'

/** What the crews choose from, read when somebody unfolds it. */
const catalogue: View<Listed> = view<Listed>({
  id: 'mat-panel',
  ofRecord: true,
  unread: 'Your materials could not be loaded.',
  read: (business) => listMaterials(business, wanted()),
  draw: loadMats,
  respond: {
    // Text that is no number, an empty field and a negative number all count as 0: "12" saves 12,
    // "-3" saves 0. Afterwards the field shows the level held in memory, with 0 as an empty field,
    // unless its text has changed during the save.
    async level(id, { materials }, control) {
      const field = control as HTMLInputElement
      const material = materials.find((one) => one.id === id)!
      const typed = field.value
      const reorder_level = Math.max(0, Number(typed) || 0)
      const answer = await supa.from('materials').update({ reorder_level }).eq('id', id).select('id')
      if (answer.error) return toast(`Couldn't save: ${explain(answer.error.message)}`)
      if (await hasChanged(answer)) material.reorder_level = reorder_level
      // Somebody may be typing the next one.
      if (field.value === typed) field.value = String(material.reorder_level || '')
    },
    async remove(id, { materials }) {
      const answer = await supa.from('materials').delete().eq('id', id).select('id')
      // This refusal is told apart first, because the general message below could not name the
      // material or say what keeps it.
      if (answer.error?.code === IN_USE)
        return toast(
          `“${materials.find((material) => material.id === id)!.name}” stays: it has stock, movements or orders.`,
        )
      if (answer.error) return toast(`Couldn't remove it: ${explain(answer.error.message)}`)
      if (await hasChanged(answer)) await catalogue.load()
    },
  },
  wire() {
    const form = $<HTMLFormElement>('mat-form')!
    form.addEventListener('submit', (event) => {
      event.preventDefault()
      void busy(form.querySelector('.btn'), () => add(form))
    })
    $('mat-filter')!.addEventListener('input', delayed(catalogue.load, 150))
  },
})
// The event also comes when the panel is folded up, which must not start a read.
$('mat-panel')?.addEventListener('toggle', ({ target }) => {
  if ((target as HTMLDetailsElement).open) void catalogue.open(queue.business)
})

/**
 * Made before the save and replaced only after a success, so a second try after a failure sends
 * the same id again.
 */
let id = uuid()

async function add(form: HTMLFormElement): Promise<void> {
  const value = (name: string) => $<HTMLInputElement>(`mat-${name}`)!.value.trim()
  const made = { name: value('name'), unit: value('unit') || null, category: value('cat') || null }
  if (!made.name) return
  const saved = await saveNew('materials', { id, employer: catalogue.business, ...made, active: true })
  if (saved.error) return say('mat-msg', explain(saved.error.message ?? ''), 'err')
  id = uuid()
  form.reset()
  say('mat-msg', 'Added ✓', 'ok')
  $('mat-name')!.focus()
  await catalogue.load()
}

const wanted = () => $<HTMLInputElement>('mat-filter')!.value

function loadMats(listed: Listed): void {
  const note = noteUnder(listed, wanted(), 'No materials yet — add your common items above.')
  draw($('mat-list'), html`${listed.materials.map(chip)}${note && html`<li class="muted">${note}</li>`}`)
}

/**
 * The id on the list item and the data-do names tie each control to its handler above. A material
 * without a unit shows its name alone, one counted in metres "Pipe /m".
 */
const chip = ({ id, name, unit, reorder_level }: Material): Markup => html`<li data-id="${id}">
  <span data-no-tr>${name}${unit && html` <span class="muted">/${unit}</span>`}</span>
  <label for="mat-level-${id}">Reorder at</label><input id="mat-level-${id}" data-do="level" min="0" inputmode="decimal" placeholder="—" value="${reorder_level || ''}" aria-label="Reorder ${name} at">
  <button type="button" class="mini" data-do="remove" title="Remove" aria-label="Remove ${name}"><i data-ic=close></i></button></li>`
