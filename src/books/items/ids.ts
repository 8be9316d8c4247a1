import { $ } from '../../core/page'

/** The operator's page has the same list and form under ids of its own. */
export const prefix = $('ait-list') ? 'ait' : 'it'
export const idOf = (part: string) => `${prefix}-${part}`
