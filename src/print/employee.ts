/*
 * Puts a worker's record on paper: the letterhead is fetched first, then the facts are gathered in
 * a table and handed to `printDocument` with lines for signatures. It only reads the person it is
 * given. A failing letterhead rejects the promise before anything is printed.
 */
import { currencySign, figure } from '../core/format'
import { html, ownWord } from '../core/html'
import { letterhead } from './letterhead'
import { printDocument } from './record'
import { dated, factTable, recordHead, type SeenOf, signatureLines, stateText } from './record-parts'

/** Prints what the office keeps of somebody who works for it. */
export async function printEmployee(person: SeenOf<'profiles'>, business: string): Promise<void> {
  const { name: firm, header } = await letterhead(business)
  const { first_name, last_name, trade, level, pay_rate, bill_rate } = person
  // Empty parts are dropped before joining, so a lone first name has no space after it.
  const name = person.full_name || [first_name, last_name].filter(Boolean).join(' ') || person.business || 'Worker'
  // Rates are tested against null, so a rate of 0 is still printed. Overtime is "No" only when it
  // is expressly false, while a crew lead has to be marked: with both unset the sheet says "Yes"
  // and "No".
  const facts = factTable([
    ['Name', html`<b data-no-tr>${name}</b>`],
    ['Phone', person.phone],
    ['Job title', person.job_title],
    ['Trade / level', [trade, level].filter(Boolean).join(' · ')],
    ['Employment type', stateText(person.employment_type)],
    ['Status', stateText(person.employment_status || 'Active')],
    ['Hire date', dated(person.hire_date)],
    ['Pay type', stateText(person.pay_type || 'Hourly')],
    ['Pay rate', pay_rate != null && html`${currencySign()}${figure(pay_rate)}/hr`],
    ['Bill rate', bill_rate != null && html`${currencySign()}${figure(bill_rate)}/hr`],
    ['Crew lead', ownWord(person.is_lead ? 'Yes' : 'No')],
    ['Overtime eligible', ownWord(person.overtime_eligible === false ? 'No' : 'Yes')],
    ['Certification #', person.cert_no],
    ['Cert expiry', dated(person.cert_expiry)],
  ])
  printDocument(
    [firm, '', `${name} (employee record)`],
    html`${recordHead(header, 'Employee record')}${facts}${signatureLines('Employee signature', firm)}`,
  )
}
