import { supa } from '../../core/client'
import { money } from '../../core/format'
import { $ } from '../../core/page'
import { view } from '../../core/view'

/** Where each figure stands. */
const PLACES: Record<string, string> = {
  inventory_value: 'pw-value',
  businesses_with_stock: 'pw-biz',
  locations: 'pw-locs',
  movements: 'pw-moves',
  deliveries: 'pw-deliv',
  suppliers: 'pw-sup',
  warehouse_staff: 'pw-crew',
  low_stock: 'pw-low',
  global_skus: 'pw-gsku',
}

/** The stock of all businesses together. */
export const warehouse = view<Record<string, number>>({
  id: 'pl-warehouse',
  ofRecord: true,
  unread: 'The warehouse figures could not be loaded.',
  async read() {
    const { data, error } = await supa.rpc('platform_warehouse_audit')
    if (error) throw new Error(error.message)
    return data as Record<string, number>
  },
  draw(figures) {
    for (const [name, place] of Object.entries(PLACES)) {
      const figure = figures[name] ?? 0
      $(place)!.textContent = name === 'inventory_value' ? money(figure) : figure.toLocaleString()
    }
  },
  blank() {
    for (const place of Object.values(PLACES)) $(place)!.textContent = '—'
  },
})
