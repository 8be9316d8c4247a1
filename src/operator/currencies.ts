import { localise, moneyIn } from '../business/locale/countries'
import { settingsOf } from '../business/settings'
import { textIn } from '../core/controls'
import { money } from '../core/format'
import { $ } from '../core/page'

interface InCurrency {
  currency: string
}

/** Where the views that show one business at a time say which. */
const CHOSEN: Record<string, () => string> = {
  'view-clients': () => $('manage-panel')!.dataset.client ?? '',
  'view-new-invoice': () => textIn('ib-client'),
  'view-estimates': () => textIn('eb-client'),
  'view-expenses': () => textIn('exp-client'),
  'view-customers': () => textIn('acu-client'),
  'view-items': () => textIn('ait-client'),
}

/** Amounts and taxes are always those of the business that somebody looks at. */
export function followBusiness(): void {
  const follow = () => {
    const view = document.querySelector('.view.active')?.id ?? ''
    const business = CHOSEN[view]?.()
    localise(business ? settingsOf(business) : {})
  }
  // Before the view itself hears of the choice and draws.
  document.addEventListener('change', ({ target }) => target instanceof HTMLSelectElement && follow(), true)
  const views = new MutationObserver(follow)
  for (const view of document.querySelectorAll('.view')) views.observe(view, { attributeFilter: ['class'] })
}

/** Shows what businesses come to together in a tile, and in a line below what those with other currencies do. */
export function showSum<Sum extends InCurrency>(figure: string, sums: Sum[], amountOf: (sum: Sum) => number): void {
  const [first, ...others] = sums
  const place = $(figure)!
  place.textContent = first ? moneyIn(first.currency, amountOf(first)) : money(0)
  const more = others.map((sum) => ` + ${moneyIn(sum.currency, amountOf(sum))} ${sum.currency}`)
  place.nextElementSibling!.textContent = more.length ? first!.currency + more.join('') : ''
}
