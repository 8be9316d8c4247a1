import { DEFAULT_EXP_CATS } from '../../business/constants'
import { settingsOf } from '../../business/settings'
import { draw, html } from '../../core/html'
import { WF } from '../../core/namespace'
import { $ } from '../../core/page'

/** What a business sorts its expenses by: its own categories, else those of its industry. */
function expCatsFor(business: string): string[] {
  const own = settingsOf(business).expense_categories
  return own?.length ? own : (WF._packExpCats?.() ?? DEFAULT_EXP_CATS)
}

/** Offers the categories as they are now. One that is gone is no longer chosen. */
export function offerCategories(business: string): void {
  const picker = $<HTMLSelectElement>('c-exp-cat')
  if (!picker) return
  const chosen = picker.value
  draw(
    picker,
    html`<option value="" disabled selected>— Choose a category —</option>
      ${expCatsFor(business).map((category) => html`<option>${category}</option>`)}`,
  )
  chooseCategory(chosen)
}

export function chooseCategory(category: string | null): void {
  const picker = $<HTMLSelectElement>('c-exp-cat')!
  picker.value = [...picker.options].some(({ value }) => value === category) ? category! : ''
}
