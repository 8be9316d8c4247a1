import { lineText, type StoredLine } from '../../../business/lines'
import { salesTax } from '../../../business/sales-tax'
import { settingsOf } from '../../../business/settings'
import { amountIn, money2 } from '../../../core/money'
import { isKnown } from '../../form/catalogue'
import { linesBy, readLines } from '../../form/lines'
import { writing } from './writing'

/** Whether the invoice had such a line before it was opened. Hours and visits were billed there, which nobody sells again. */
export function isFromBefore(name: string): boolean {
  const lines: StoredLine[] = writing.invoice?.line_items ?? []
  return lines.some((line) => lineText(line).name === name.trim())
}

/** Whether the catalogue is about to learn a name. */
export const isNewItem = (business: string, name: string) => !isKnown(business, name) && !isFromBefore(name)

/** The lines of an invoice. Whether they start taxed is up to the business, and a name that is new joins its catalogue. */
export const { fillLines, beginLine, answerLines, followCatalogue } = linesBy({
  template: 'ib-line',
  business: () => writing.business(),
  taxes() {
    const { charged, doubled } = salesTax(settingsOf(writing.business()))
    return { gst: charged, pst: doubled }
  },
  isKnown: (name) => !isNewItem(writing.business(), name),
  unknown: "New item — it'll be added to your catalog when you save.",
})

/** Lets the last line charge what the others leave of an amount. */
export function chargeIn(table: HTMLTableSectionElement, amount: number): void {
  if (!table.rows.length) beginLine(table)
  const others = readLines(table)
    .slice(0, -1)
    .reduce((sum, { qty, rate }) => sum + (amountIn(qty) ?? 0) * (amountIn(rate) ?? 0), 0)
  const row = table.rows[table.rows.length - 1]!
  const field = (name: string) => row.querySelector<HTMLInputElement>(`.ib-${name}`)!
  field('q').value = '1'
  field('r').value = String(money2(Math.max(0, amount - others)))
  row.dispatchEvent(new Event('input', { bubbles: true }))
  field('d').focus()
}
