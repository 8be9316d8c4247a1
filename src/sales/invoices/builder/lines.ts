import { lineText, type StoredLine } from '../../../business/lines'
import { salesTax } from '../../../business/sales-tax'
import { settingsOf } from '../../../business/settings'
import { isKnown, usualWith } from '../../form/catalogue'
import { linesBy } from '../../form/lines'
import { writing } from './writing'

/** Whether the invoice had such a line before it was opened. Hours and visits were billed there, which nobody sells again. */
export function isFromBefore(name: string): boolean {
  const lines: StoredLine[] = writing.invoice?.line_items ?? []
  return lines.some((line) => lineText(line).name === name.trim())
}

/** Whether the catalogue is about to learn a name. */
export const isNewItem = (business: string, name: string) => !isKnown(business, name) && !isFromBefore(name)

/** The lines of an invoice. Whether they start taxed is up to the business, and a name that is new joins its catalogue. */
export const { fillLines, beginLine, answerLines, followCatalogue, followTaxes } = linesBy({
  template: 'ib-line',
  business: () => writing.business(),
  taxes() {
    const { charged, doubled } = salesTax(settingsOf(writing.business()))
    return { gst: charged, pst: doubled }
  },
  isKnown: (name) => !isNewItem(writing.business(), name),
  unknown: "New item — it'll be added to your catalog when you save.",
  usual: (text) => usualWith(writing.business(), text),
})
