import { draw, html } from '../../core/html'
import { WF } from '../../core/namespace'
import { $ } from '../../core/page'
import { idOf } from './ids'

/** A part of a package, as documents add it. */
export interface Component {
  name: string
  desc: string
  qty: number
  rate: number
  gst: boolean
  pst: boolean
  cost: number | null
}

/** What a row stands for besides what it shows: the price, cost and taxes of the item that was picked. */
const facts = new WeakMap<Element, Partial<Component>>()

const rows = () => $(idOf('bundle-rows'))!

export function showComponents(components: Partial<Component>[], business: () => string): void {
  rows().replaceChildren()
  for (const component of components) addComponent(business, component)
}

export function addComponent(business: () => string, component: Partial<Component> = {}): HTMLInputElement {
  const row = document.createElement('div')
  row.className = 'component'
  draw(
    row,
    html`<input placeholder="Component item name" aria-label="Component item name" value="${component.name}">
      <input title="Quantity" aria-label="Quantity" value="${component.qty ?? 1}" inputmode="decimal">
      <button type="button" class="mini danger" title="Remove" aria-label="Remove"><i data-ic=close></i></button>`,
  )
  facts.set(row, component)
  const name = row.querySelector('input')!
  row.querySelector('button')!.addEventListener('click', () => row.remove())
  rows().append(row)
  WF.mountItemPicker?.(name, {
    owner: business,
    onSelect({ description, rate, is_gst_eligible, is_pst_eligible, cost_price }) {
      facts.set(row, {
        desc: description || undefined,
        rate: rate ?? undefined,
        gst: is_gst_eligible ?? undefined,
        pst: is_pst_eligible ?? undefined,
        cost: cost_price,
      })
    },
  })
  return name
}

/** The components that have a name, in their order. */
export function enteredComponents(): Component[] {
  return [...rows().children].flatMap((row) => {
    const [name, quantity] = [...row.querySelectorAll('input')].map(({ value }) => value.trim()) as [string, string]
    const known = facts.get(row)
    if (!name) return []
    const { desc = name, rate = 0, gst = false, pst = false, cost = null } = known ?? {}
    // What is stored already keeps its order, so that it is told from a change.
    return [{ ...known, name, desc, qty: Number(quantity) || 1, rate, gst, pst, cost }]
  })
}
