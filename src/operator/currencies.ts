import { inCurrencyOf } from '../business/locale/countries'
import { money } from '../core/format'
import { $ } from '../core/page'

interface InCurrency {
  currency: string
}

/** An amount of one business among those of others. */
export function moneyIn(currency: string, amount: number | null): string {
  return inCurrencyOf({ currency }, () => money(amount))
}

/** Shows what businesses come to together in a tile, and in a line below what those with other currencies do. */
export function showSum<Sum extends InCurrency>(figure: string, sums: Sum[], amountOf: (sum: Sum) => number): void {
  const [first, ...others] = sums
  const place = $(figure)!
  place.textContent = first ? moneyIn(first.currency, amountOf(first)) : money(0)
  const more = others.map((sum) => ` + ${moneyIn(sum.currency, amountOf(sum))} ${sum.currency}`)
  place.nextElementSibling!.textContent = more.length ? first!.currency + more.join('') : ''
}
