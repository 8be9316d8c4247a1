/*
 * Shows the stock figures of all businesses together: the value per currency and a row of plain
 * counts. One remote call answers with all of them, and a table of names decides which count goes
 * into which element, for drawing and blanking alike.
 */
import { supa } from '../../core/client'
import { fmtCount } from '../../core/format'
import { $ } from '../../core/page'
import { view } from '../../core/view'
import { showSum } from '../currencies'

/**
 * The counts have no declared types, as they are looked up by name through PLACES; only the value
 * per currency has a known shape.
 */
interface Stock extends Record<string, unknown> {
  /** In each currency, most of it first. */
  inventory_value: { currency: string; value: number }[]
}

/** Where each count stands. */
const PLACES: Record<string, string> = {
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
export const warehouse = view<Stock>({
  id: 'pl-warehouse',
  ofRecord: true,
  unread: 'The warehouse figures could not be loaded.',
  async read() {
    const { data, error } = await supa.rpc('platform_warehouse_audit')
    if (error) throw new Error(error.message)
    return data as unknown as Stock
  },
  draw(all) {
    showSum('pw-value', all.inventory_value, ({ value }) => value)
    // A count that the answer lacks would turn into NaN and a null into 0, so the keys of PLACES
    // must match the answer's names exactly.
    for (const [name, place] of Object.entries(PLACES)) $(place)!.textContent = fmtCount(Number(all[name]))
  },
  blank() {
    // The value isn't a plain count and so isn't in PLACES; it has to be named here.
    for (const place of ['pw-value', ...Object.values(PLACES)]) $(place)!.textContent = '—'
  },
})
