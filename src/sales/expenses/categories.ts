import { DEFAULT_EXP_CATS } from '../../business/constants'
import { settingsOf } from '../../business/settings'
import { draw, html } from '../../core/html'
import { WF } from '../../core/namespace'
import { $ } from '../../core/page'
import { put } from '../fields'
import { business, idOf } from './desk'

/** What a business sorts its expenses by: its own categories, else those of its industry. */
function expCatsFor(owner: string): string[] {
  const own = settingsOf(owner).expense_categories
  return own?.length ? own : (WF._packExpCats?.() ?? DEFAULT_EXP_CATS)
}

/** Offers the categories as they are now. One that is gone is no longer chosen. */
export function offerCategories(): void {
  const picker = $<HTMLSelectElement>(idOf('cat'))
  if (!picker?.options) return
  const chosen = picker.value
  draw(
    picker,
    html`<option value="" disabled selected>— Choose a category —</option>
      ${expCatsFor(business()).map((category) => html`<option>${category}</option>`)}`,
  )
  chooseCategory(chosen)
}

export function chooseCategory(category: string | null): void {
  const picker = $<HTMLSelectElement>(idOf('cat'))!
  // The operator types it, as each business has categories of its own.
  const isOffered = !picker.options || [...picker.options].some(({ value }) => value === category)
  put(picker.id, isOffered ? category : '')
}
