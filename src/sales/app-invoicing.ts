/*
 * Gathers the billing functions of several modules in one object and publishes it on the shared
 * namespace as soon as it loads.
 */
import { publish } from '../core/namespace'
import { hydrateContactEmail } from './contact-email'
import { initExpensesAdmin, initExpensesClient } from './expenses/start'
import { invoiceBuilder } from './invoices/builder'
import { autoIssueReceipt } from './invoices/receipt'
import { clientInvoices } from './invoices/start'
import { tellSums } from './net'

/** What the consoles and other areas call of billing, one file a view. */
const billing = {
  hydrateContactEmail,
  _autoIssueReceipt: autoIssueReceipt,
  clientInvoices,
  initExpensesAdmin,
  initExpensesClient,
  invoiceBuilder,
  tellSums,
}

type Billing = typeof billing

/**
 * Typed from the object itself, so a new entry there is known here too; `Partial` makes callers
 * allow for its absence.
 */
declare module '../core/namespace' {
  interface Namespace extends Partial<Billing> {}
}

publish(billing)
