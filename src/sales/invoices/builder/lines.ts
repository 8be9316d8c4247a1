import { salesTax } from '../../../business/sales-tax'
import { settingsOf } from '../../../business/settings'
import { isKnown } from '../../form/catalogue'
import { linesBy } from '../../form/lines'
import { writing } from './writing'

/** The lines of an invoice. Whether they start taxed is up to the business, and a name that is new joins its catalogue. */
export const { fillLines, beginLine, answerLines, markNewItems } = linesBy({
  template: 'ib-line',
  business: () => writing.business(),
  taxes: () => ({ gst: salesTax(settingsOf(writing.business())).charged, pst: false }),
  isKnown: (name) => isKnown(writing.business(), name),
  unknown: "New item — it'll be added to your catalog when you save.",
})
