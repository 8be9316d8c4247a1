import { type EstimateOption, optionsOf } from '../../../business/estimate-options'
import type { StoredLine } from '../../../business/lines'
import type { Rates } from '../../../business/sales-tax'
import { type DraftLine, draftLine, filled } from '../../form/line'
import type { WholeEstimate } from '../estimate'

/** What the form says, as it was typed. Copies of it lie on people's devices. */
export interface Draft {
  customer: string
  /** The customer's record, where one was picked. */
  custId: string
  custEmail: string
  number: string
  date: string
  valid: string
  deposit: string
  job: string
  subject: string
  notes: string
  tc: string
  photos: string[]
  options: DraftOption[]
}

export interface DraftOption {
  label: string
  disc: string
  /** Missing where it is what the business charges by the time that somebody goes on. */
  gstRate?: string
  pstRate?: string
  ship: string
  adj: string
  items: (DraftLine & { cost?: string })[]
}

/** Whether there is anything in it that would be a pity to lose. */
export function isMeaningful({ customer, subject, options }: Pick<Draft, 'customer' | 'subject' | 'options'>): boolean {
  const lines = (options ?? []).flatMap(({ items }) => items ?? [])
  return Boolean(customer?.trim() || subject?.trim()) || lines.some(({ desc, rate }) => desc?.trim() || Number(rate))
}

/** A stored estimate as the form shows it. Rates that it lacks are those of the business. */
export function draftOf(estimate: WholeEstimate, rates: Rates): Draft {
  return {
    customer: estimate.customer_name ?? '',
    custId: estimate.customer_id ?? '',
    custEmail: estimate.customer_email ?? '',
    number: estimate.number ?? '',
    date: estimate.issued_on ?? '',
    valid: estimate.valid_until ?? '',
    deposit: filled(estimate.deposit_pct),
    job: estimate.job_id ?? '',
    subject: estimate.subject ?? '',
    notes: estimate.customer_notes ?? '',
    tc: estimate.terms_conditions ?? '',
    photos: (estimate.photos as string[] | null) ?? [],
    options: optionsOf(estimate).map((option) => draftOption(option, rates)),
  }
}

function draftOption(option: EstimateOption, rates: Rates): DraftOption {
  const { label, line_items, discount_pct, discount_amount, sub_total } = option
  // Older estimates may know their discount as an amount only.
  const inMoney = Number(sub_total) > 0 ? (Number(discount_amount) / Number(sub_total)) * 100 : 0
  return {
    label: label ?? '',
    disc: filled(Number(discount_pct) || Math.round(inMoney * 1e4) / 1e4),
    gstRate: String(option.gst_pct ?? rates.gst),
    pstRate: String(option.tax_2_pct ?? rates.pst),
    ship: filled(option.shipping),
    adj: filled(option.adjustment),
    items: (line_items ?? []).map((line) => ({ ...draftLine(line, option), ...freeText(line) })),
  }
}

/** Words that stand in a line without an item. As the name of one the catalogue would lack them. */
function freeText({ item, desc }: StoredLine) {
  return item === '' && { desc: '', description: desc ?? '' }
}
