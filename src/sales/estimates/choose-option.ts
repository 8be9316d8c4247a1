import { optionLabel } from '../../business/estimate-options'
import { openDialog } from '../../core/dialog'
import { money } from '../../core/format'
import { type Estimate, lineFor, type WholeEstimate } from './estimate'

/** The place of the option to go on with: the chosen one, the only one, or the one that the person names. Null when none is named. */
export async function askOption(
  estimate: WholeEstimate,
  texts: { title: string; note: string },
): Promise<number | null> {
  const options = (estimate.options as Estimate['options']) ?? []
  const chosen = estimate.chosen_option
  if (chosen !== null && options[chosen]) return chosen
  if (options.length < 2) return 0
  const choices = options.map((option, place) => ({
    value: place,
    label: `${optionLabel(option, place)} (${money(option.amount)})`,
  }))
  const fields = [
    { name: 'option', label: 'Option', type: 'select', options: choices, value: estimate.working_option ?? 0 },
  ]
  const entered = await openDialog({
    ...texts,
    note: `${lineFor(estimate)}\n${texts.note}`,
    fields,
    okText: 'Continue',
  })
  return entered && Number(entered.option)
}

/** That option as the page has read it: somebody may have put another one in its place. */
export function optionAt({ options }: WholeEstimate, place: number) {
  return (Array.isArray(options) && options[place]) || null
}

/** What that option is called in a question. */
export function labelAt({ options }: WholeEstimate, place: number): string {
  const option = (options as Estimate['options'])?.[place]
  return option ? optionLabel(option, place) : 'Quote'
}
