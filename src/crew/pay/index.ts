/*
 * Publishes the earnings view and the shift record, and adds both to the namespace's type as
 * optional.
 */
import { publish } from '../../core/namespace'
import { renderEarnings } from './earnings'
import { _printMyShiftRecord } from './record'

const pay = { renderEarnings, _printMyShiftRecord }

declare module '../../core/namespace' {
  interface Namespace extends Partial<typeof pay> {}
}
publish(pay)
