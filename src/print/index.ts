/*
 * Gathers the printers and document builders of the program and publishes them in the shared
 * namespace, where other areas call them by name. Those in `papers` are wrapped first, so that a
 * failure ends in a toast; the rest are published as they are. Importing this module is enough to
 * set it going, as publishing and listening for print buttons happen at its end.
 */
import { payRef } from '../business/pay'
import { explain } from '../core/failure'
import { safe } from '../core/html'
import { publish } from '../core/namespace'
import { toast } from '../core/toast'
import { printDelivery } from './delivery'
import { estimateHTML } from './documents/estimate'
import { invoiceHTML } from './documents/invoice'
import { brandHeader } from './documents/parts'
import { answerPrintButtons } from './documents/print'
import { printEmployee } from './employee'
import { printExpense } from './expense-record'
import { letterhead } from './letterhead'
import { printPaymentReceipt } from './payment-receipt'
import { printPaymentsReport } from './payments-report'
import { payslipDoc, printPayslip } from './payslip'
import { printChangeOrder } from './project/change-order'
import { clientUpdate, emailClientUpdate, printClientUpdate } from './project/client-update'
import { printPermit, printProjectOrder, printPunchItem, printSubmittal } from './project/registers'
import { printSiteReport } from './project/site-report'
import { printTask } from './project/task'
import { printWorkOrder, printWorkOrderForClient } from './project/work-order'
import { printMaterialOrder, printPurchaseOrder } from './purchase-orders'
import { printDocument, printForOthers, signedPhotos } from './record'
import { printAssessment, printIncidentRegister, printToolboxTalk } from './safety'
import { printSalesReceipt } from './sales-receipt'
import { printStatement } from './statement'
import { printTimesheet } from './timesheet'
import { emailJobReport, printJobReport } from './visit/job-report'
import { openVisitRecord } from './visit/record-sheet'
import { printServiceVisit, serviceVisit, serviceVisitMail } from './visit/service-visit'

/**
 * Each of these prints by itself and returns a promise of nothing, which `tellingWhy` requires. A
 * printer added here gets its failures told; one added to `print` directly doesn't.
 */
const papers = {
  _printTimesheet: printTimesheet,
  _printPayslip: printPayslip,
  _printPaymentReceiptDoc: printPaymentReceipt,
  _printExpenseDoc: printExpense,
  _printSalesReceiptDoc: printSalesReceipt,
  _printPaymentsReportDoc: printPaymentsReport,
  _printStatementDoc: printStatement,
  _printVisitDoc: printServiceVisit,
  _printTaskDoc: printTask,
  _printSiteReportDoc: printSiteReport,
  _printChangeOrderDoc: printChangeOrder,
  _printWorkOrderFieldDoc: printWorkOrderForClient,
  _printWorkOrderDoc: printWorkOrder,
  _printPermitDoc: printPermit,
  _printPODoc: printProjectOrder,
  _printSubmittalDoc: printSubmittal,
  _printPunchDoc: printPunchItem,
  _printMaterialDoc: printMaterialOrder,
  _printPurchaseOrderDoc: printPurchaseOrder,
  _printDeliveryDoc: printDelivery,
  _printWorkerDoc: printEmployee,
  _printFlhaDoc: printAssessment,
  _printToolboxDoc: printToolboxTalk,
  _printIncidentRegisterDoc: printIncidentRegister,
}

/** Whoever asked for a paper that can't be put together reads why. */
function tellingWhy<Printers extends Record<string, (...details: any) => Promise<void>>>(printers: Printers): Printers {
  // One handler for all of them. What it catches goes no further.
  const tell = ({ message }: Error) => toast(`This document can't be opened now: ${explain(message)}`)
  // Only a rejected promise is caught, so a printer has to be async: an error thrown before it
  // returns its promise would get past. The caller's promise is fulfilled even after a failure and
  // can't tell whether anything was printed.
  const telling = Object.entries(printers).map(([name, print]) => [
    name,
    (...details: unknown[]) => print(...details).catch(tell),
  ])
  // Names and arguments go through unchanged, which is why the result can pass for the same type.
  return Object.fromEntries(telling)
}

/**
 * Failures of what is listed after the spread reach the caller, who has to deal with them. Several
 * of these return a text or a document instead of printing it, so a name must not be moved up into
 * `papers` without looking at what it gives back.
 */
const print = {
  ...tellingWhy(papers),
  _printDoc: printDocument,
  _printForOthers: printForOthers,
  /** The business's name for a text. Documents take `letterhead` instead, which brings their own header along. */
  _bizName: async (business: string) => (await letterhead(business)).name,
  _signedPhotos: signedPhotos,
  _payRef: payRef,
  _payslipDoc: payslipDoc,
  _visitDocHtml: serviceVisit,
  _visitSummaryEmailHtml: serviceVisitMail,
  printJobReport,
  openVisitRecord,
  emailJobReport,
  _clientUpdateHtml: clientUpdate,
  _printClientUpdateDoc: printClientUpdate,
  _emailClientUpdate: emailClientUpdate,
  invoiceHTML,
  estimateHTML,
  /** For documents of other areas: the address is markup already. */
  _brandHeader: (settings: Parameters<typeof brandHeader>[0], address = '') =>
    String(brandHeader(settings, Boolean(address) && safe(address)) || ''),
}

/**
 * Partial, because code elsewhere can run before this module has published anything; the types
 * make it reckon with a missing entry.
 */
type Print = Partial<typeof print>

declare module '../core/namespace' {
  interface Namespace extends Print {}
}

publish(print)
// To be called once: each call adds another listener to the page, and a second one would print
// every document twice.
answerPrintButtons()
