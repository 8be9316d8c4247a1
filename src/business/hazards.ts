import { WF } from '../core/namespace'

const ASSESSMENT = 'Field Level Hazard Assessment'

/** What the business's industry calls the assessment of a site's hazards. */
export function assessmentTitle(): string {
  const { _term: term } = WF
  return term?.(ASSESSMENT) || ASSESSMENT
}

/** The same with the short name that the trades know it by. */
export function assessmentName(): string {
  const title = assessmentTitle()
  return title === ASSESSMENT ? `${title} (FLHA)` : title
}

/** What a hazard is called in the business's industry. */
export function hazardName(key: string): string {
  const { _hazardLabels: labels, FLHA_RISKS: risks } = WF
  const named = [labels?.(), risks].find((names) => names && Object.hasOwn(names, key))
  return named?.[key] ?? key
}
