/*
 * Makes one pay stub in two forms: a window to print, or a string of markup to show or mail. Both
 * go through payslip, which first waits for the letterhead, the recorder's name and the language,
 * and then formats the facts inside writeFor.
 */
import { languageOf } from '../business/messages'
import { deduction, payRef, whyVoid } from '../business/pay'
import { nameOf } from '../business/people/names'
import { fmtDate, fmtPeriod, money, writeFor } from '../core/format'
import { html, type Markup } from '../core/html'
import type { Database } from '../core/tables'
import { letterhead } from './letterhead'
import { languageForOthers, printForOthers } from './record'
import { factTable, recordHead, signatureLines } from './record-parts'

type WorkerPayment = Partial<Database['public']['Tables']['worker_payments']['Row']>

/**
 * The keys are the answers of whyVoid, which factsOf uses to look up the sentence.
 */
const WHY_VOID = {
  voided: 'This payment was voided and counts for nothing.',
  returned: 'This payment was given back and counts for nothing.',
}

/** Prints what a crew member gets for one payment. */
export async function printPayslip(payment: WorkerPayment, worker: string, business: string): Promise<void> {
  // The language may still be a promise here; payslip awaits it together with its other reads.
  const { name, body } = await payslip(payment, worker, business, languageForOthers())
  await printForOthers(`${name} — Pay stub`, () => body)
}

/** The same to be shown in the app, or mailed to an address. */
export async function payslipDoc(
  payment: WorkerPayment,
  worker: string,
  business: string,
  { to = '' } = {},
): Promise<string> {
  return (await payslip(payment, worker, business, to && languageOf(to), to)).body.text
}

async function payslip(
  payment: WorkerPayment,
  worker: string,
  business: string,
  reads: string | Promise<string>,
  to = '',
) {
  const [{ name, header }, recordedBy, language] = await Promise.all([
    letterhead(business),
    nameOf(payment.recorded_by),
    reads,
  ])
  // money and fmtDate aren't told a language, so they have to run within this callback. The names
  // are awaited beforehand because the callback doesn't wait.
  const facts = writeFor(language, () => factsOf(payment, worker, recordedBy))
  // A mail comes on the business's paper already.
  if (to) return { name, body: html`<h2>Pay stub</h2>${facts}` }
  // Only the version without an address gets this far, so a mail carries no letterhead and no
  // signature lines.
  const head = writeFor(language, () =>
    recordHead(header, `Pay stub · ${payRef(payment.id)}`, `Paid ${fmtDate(payment.paid_on)}`),
  )
  // A void payment leaves nothing to sign for, so its signature lines are dropped.
  return { name, body: html`${head}${facts}${!whyVoid(payment) && signatureLines('Received by', name)}` }
}

function factsOf(payment: WorkerPayment, worker: string, recordedBy: string | null | undefined): Markup {
  const { id, amount, deducted, method, paid_on, period_start: start, period_end: end, note } = payment
  // Empty for a valid payment, which leaves the first row without a value.
  const why = whyVoid(payment)
  return factTable([
    ['Not valid', why && html`<b class="tot">${WHY_VOID[why]}</b>`],
    ['Reference', html`<code>${payRef(id)}</code>`],
    ['Paid to', worker],
    ['Amount', html`<span class="tot">${money(amount)}</span>`],
    deducted ? deduction(deducted) : ['', ''],
    ['Method', html`${method || '—'}`],
    ['Pay period', fmtPeriod(start, end)],
    ['Date paid', fmtDate(paid_on)],
    ['Recorded by', recordedBy],
    ['Note', note],
  ])
}
