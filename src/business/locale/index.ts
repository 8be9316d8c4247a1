/*
 * Hands the tables and the country functions to `publish`, and declares them as optional members
 * of `Namespace`.
 */
import { publish } from '../../core/namespace'
import * as countries from './countries'
import { CCY, COUNTRIES, DED, LOCALE_GROUPS } from './tables'

const locale = { CCY, COUNTRIES, DED, LOCALE_GROUPS, ...countries }
type Locale = Partial<typeof locale>

declare module '../../core/namespace' {
  interface Namespace extends Locale {}
}

publish(locale)
