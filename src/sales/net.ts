import { money } from '../core/format'
import { $ } from '../core/page'

/** Money in and out, as it was last read; no number while it can't be. */
const sums = { collected: Number.NaN, spent: Number.NaN }

/** Writes what came in or was spent into the overview, where the net follows both. */
export function tellSums(changed: Partial<typeof sums>): void {
  Object.assign(sums, changed)
  show('exp-total', sums.spent)
  show('profit-val', sums.collected - sums.spent)
}

function show(id: string, sum: number): void {
  const figure = $(id)
  if (figure) figure.textContent = Number.isNaN(sum) ? '—' : money(sum)
}
