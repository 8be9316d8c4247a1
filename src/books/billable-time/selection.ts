import { fmtHrs } from '../../business/hours'
import { money } from '../../core/format'
import { amountIn } from '../../core/money'
import { entered } from '../../core/number-fields'
import { $ } from '../../core/page'
import type { View } from '../../core/view'
import { billRate, type Labour, type Unbilled, worthOf } from './work'

export type Work = Unbilled & { labour: Labour[] }

/** Reads the lists again. What somebody has unticked stays so: it may be another customer's. */
export async function readKeepingTicks(work: View<Work>): Promise<void> {
  const boxes = () => [...$('bt-work')!.querySelectorAll<HTMLInputElement>('[data-id] input')]
  const idOf = (box: HTMLElement) => box.closest<HTMLElement>('[data-id]')!.dataset.id
  const left = new Set(boxes().flatMap((box) => (box.checked ? [] : idOf(box))))
  await work.load()
  // As if somebody did it again: what the page reads by itself later leaves it alone, too.
  for (const box of boxes()) if (box.checked && left.has(idOf(box))) box.click()
}

export type Chosen = ReturnType<typeof chosen>

/** What of it is ticked, with the rate of each person. */
export function chosen({ labour, materials, markup }: Work) {
  const override = amountIn(entered($('bt-rate')!)) || 0
  const ticked = (list: string) => {
    const boxes = $(list)!.querySelectorAll<HTMLInputElement>('[data-id] input:checked')
    return new Set([...boxes].map((box) => box.closest<HTMLElement>('[data-id]')!.dataset.id))
  }
  const [hours, bought] = [ticked('bt-list'), ticked('bt-exp-list')]
  return {
    labour: labour
      .filter(({ key }) => hours.has(key))
      .map((row) => ({ ...row, rate: billRate(row.worker, override, markup) })),
    materials: materials.filter(({ id }) => bought.has(id)),
  }
}

/** Writes what each row comes to, and what is ticked altogether. */
export function recalc(all: Work): void {
  const override = amountIn(entered($('bt-rate')!)) || 0
  const rows = new Map(
    [...$('bt-list')!.querySelectorAll<HTMLElement>('[data-id]')].map((row) => [row.dataset.id, row]),
  )
  for (const { key, worker, time } of all.labour) {
    const row = rows.get(key)!
    const rate = billRate(worker, override, all.markup)
    const isOwn = Number(worker?.bill_rate) > 0
    row.querySelector('.rate')!.textContent = `@ ${money(rate)}/hr${isOwn ? '' : ' (auto)'}`
    row.querySelector('.amount')!.textContent = money(worthOf(time, rate))
  }
  const { labour, materials } = chosen(all)
  $('bt-sel-hours')!.textContent = fmtHrs(labour.reduce((sum, { time }) => sum + time.hours, 0))
  $('bt-sel-amt')!.textContent = money(labour.reduce((sum, { time, rate }) => sum + worthOf(time, rate), 0))
  $('bt-sel-mat')!.textContent = money(materials.reduce((sum, { price }) => sum + price, 0))
}
