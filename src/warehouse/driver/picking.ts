import { supa } from '../../core/client'
import { scanBarcode } from '../../core/device/barcode'
import { isConnectionLost } from '../../core/failure'
import { draw } from '../../core/html'
import { $, say } from '../../core/page'
import type { Delivery, DeliveryItem } from '../deliveries/delivery'
import { refusal } from './refusal'
import { beep } from './tones'
import { countOf } from './views'

const LINE = 'dv-msg'

const rowOf = ({ id }: DeliveryItem) => $('dv-detail')!.querySelector<HTMLElement>(`[data-id="${id}"]`)

/** Lines whose last count may be stored: nobody has heard since. */
const unsure = new Set<string>()

/** Counts one more or one less. The answer has the count as it is stored, whoever else picks for this run. */
export async function applyPick(item: DeliveryItem, delta: 1 | -1): Promise<void> {
  const count = (p_delta: number) => supa.rpc('pick_scan', { p_item: item.id, p_delta })
  // It may be stored though its answer got lost, and must not be counted again, also when it is scanned again.
  const before = unsure.has(item.id) ? await count(0) : null
  const isCounted = before && (before.error || before.data?.picked_qty !== item.picked_qty)
  const first = isCounted ? before : await count(delta)
  const isLost = first.error !== null && isConnectionLost(first.error.message)
  const { data, error } = isLost ? await count(0) : first
  if (error && isConnectionLost(error.message)) unsure.add(item.id)
  else unsure.delete(item.id)
  if (!data || (isLost && data.picked_qty === item.picked_qty)) {
    return notSaved('Pick count', (error ?? first.error)?.message)
  }
  item.picked_qty = data.picked_qty
  item.picked = data.done
  draw(rowOf(item)?.querySelector('.count'), countOf(item))
}

export async function setPacked(item: DeliveryItem, tick: HTMLInputElement): Promise<void> {
  const packed = tick.checked
  const { data, error } = await supa.rpc('set_delivery_item', { p_item: item.id, p_picked: null, p_packed: packed })
  if (data === true) {
    item.packed = packed
    return
  }
  tick.checked = item.packed
  notSaved('Packed', error?.message)
}

function notSaved(what: string, reason?: string): void {
  beep('err')
  say(LINE, `${what} wasn't saved: ${reason ? refusal(reason) : 'no response from the server'}`, 'err')
}

export async function scanToPick({ items }: Delivery): Promise<void> {
  const code = await scanBarcode()
  if (!code) return
  const item = items.find(({ barcode }) => barcode != null && String(barcode) === code)
  if (!item) {
    beep('err')
    return say(LINE, `⚠ "${code}" is not on this manifest.`, 'err')
  }
  if (Number(item.picked_qty ?? 0) >= item.qty) {
    beep('err')
    rowOf(item)?.animate({ backgroundColor: ['var(--bad-soft)', 'var(--bad-soft)'] }, 420)
    return say(LINE, `${item.material} is already fully picked.`, 'err')
  }
  beep('ok')
  say(LINE, `✓ ${item.material}`, 'ok')
  await applyPick(item, 1)
}
