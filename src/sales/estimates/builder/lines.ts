import { isListed } from '../../form/catalogue'
import { linesBy } from '../../form/lines'
import { writing } from './writing'

/** The lines of an option. They start with both taxes, and what they name must be in the catalogue. */
export const { fillLines, beginLine, answerLines, followCatalogue } = linesBy({
  template: 'eb-line',
  business: () => writing.business(),
  taxes: () => ({ gst: true, pst: true }),
  isKnown: (name) => !name.trim() || isListed(writing.business(), name) !== false,
  unknown: 'Not in your item catalog yet: pick an item from the list, or add this one there.',
})
