/*
 * Drives the form that moves stock between two places, and lets other code fill that form in
 * without sending it. Opening the view only loads the choice of materials. A submit goes to save,
 * which stops at the first field that is wrong, writes through moveStock and then has the shelves
 * read again.
 */
import { offerMaterials } from '../../business/materials/choices'
import { busy } from '../../core/busy'
import { put } from '../../core/controls'
import { $, say } from '../../core/page'
import { view } from '../../core/view'
import { moveStock } from './movement'
import { refresh, unready } from './shelves'
import { openTab } from './tabs'

/** The form that moves goods from one place to another. */
export const transfer = view<true>({
  id: 'wh-transfer',
  unread: 'Your materials could not be loaded.',
  async read(business) {
    await offerMaterials($<HTMLSelectElement>('wh-move-material'), business)
    return true
  },
  draw() {},
  wire() {
    const form = $('wh-move-form')!
    form.addEventListener('submit', (event) => {
      event.preventDefault()
      void busy(form.querySelector('.btn'), save)
    })
  },
})

/** Fills the form in. Somebody looks it over and sends it. */
export function prepareTransfer(material: string, from: string, to: string, quantity: number): void {
  const filled = { 'wh-move-material': material, 'wh-from': from, 'wh-to': to, 'wh-move-qty': quantity }
  for (const [id, value] of Object.entries(filled)) put(id, String(value))
  // The tab is opened first, because a field in a hidden pane can be neither scrolled to nor
  // focused.
  openTab('transfer')
  $('wh-move-form')!.scrollIntoView({ behavior: 'smooth', block: 'center' })
  say('wh-move-msg', 'Transfer prepared from the suggestion — review and hit Transfer.', 'ok')
  $('wh-move-qty')!.focus({ preventScroll: true })
}

async function save(): Promise<void> {
  const value = (id: string) => $<HTMLInputElement>(id)!.value
  const [p_material, p_from, p_to] = [value('wh-move-material'), value('wh-from'), value('wh-to')]
  // An empty or unreadable quantity becomes 0 and is refused below, while "2.5" stays 2.5.
  const p_qty = Number(value('wh-move-qty')) || 0
  const refuse = (fault: string) => say('wh-move-msg', fault, 'err')
  if (!p_material) return refuse('Pick a material.')
  // Two empty selects are equal as well; a reason from unready then goes before the advice to
  // choose.
  if (p_from === p_to) return refuse(unready() || 'Choose two different locations.')
  if (p_qty <= 0) return refuse('Enter a quantity.')
  const { fault } = await moveStock('stock_transfer', { p_material, p_from, p_to, p_qty, p_note: null })
  if (fault) return refuse(`Couldn't transfer: ${fault}`)
  say('wh-move-msg', 'Transferred ✓', 'ok')
  $<HTMLInputElement>('wh-move-qty')!.value = ''
  // Indexes 0 and 1 leave two different places chosen for the next transfer.
  $<HTMLSelectElement>('wh-from')!.selectedIndex = 0
  $<HTMLSelectElement>('wh-to')!.selectedIndex = 1
  await refresh()
}
