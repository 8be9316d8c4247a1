/*
 * Hands four visit functions to publish under underscore names, and merges those names into the
 * Namespace type as optional members, so callers must allow for their absence.
 */
import { groupVisits } from '../../business/visits/billing'
import { publish } from '../../core/namespace'
import { billDueVisits, invoiceVisits } from './invoice'
import { giveVisitTasks } from './tasks'

const billing = {
  _groupServiceVisits: groupVisits,
  _invoiceServiceGroups: invoiceVisits,
  _autoInvoiceServiceVisits: billDueVisits,
  _ensureVisitTasks: giveVisitTasks,
}

type Billing = Partial<typeof billing>

declare module '../../core/namespace' {
  interface Namespace extends Billing {}
}

publish(billing)
