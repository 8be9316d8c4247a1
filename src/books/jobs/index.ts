/*
 * Publishes the actions for invoicing a visit and correcting its report, and declares their types
 * there.
 */
import { publish } from '../../core/namespace'
import { invoiceVisitJob } from './invoice'
import { editJobReport } from './report'

declare module '../../core/namespace' {
  interface Namespace {
    invoiceVisitJob?: typeof invoiceVisitJob
    editJobReport?: typeof editJobReport
  }
}

publish({ invoiceVisitJob, editJobReport })
