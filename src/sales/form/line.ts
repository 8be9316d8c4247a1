import { lineText, type StoredLine } from '../../business/lines'

/** A line of a document as it was typed. Copies of it lie on people's devices. */
export interface DraftLine {
  desc: string
  description: string
  qty: string
  rate: string
  gst: boolean
  pst: boolean
  bills?: string
}

export interface Taxed {
  gst_pct?: number | null
  gst_amount?: number | null
  tax_2_pct?: number | null
  tax_2_amount?: number | null
}

/** A stored line as its form shows it. One from before taxes were ticked a line follows its own percentage or the whole document. */
export function draftLine(line: StoredLine, { gst_pct, gst_amount, tax_2_pct, tax_2_amount }: Taxed): DraftLine {
  const { name, detail } = lineText(line)
  return {
    desc: name,
    description: detail,
    qty: String(line.qty ?? 1),
    rate: String(line.rate ?? 0),
    gst: line.gst ?? (Number(line.tax) > 0 || Number(gst_amount) > 0 || Number(gst_pct) > 0),
    pst: line.pst ?? (Number(tax_2_amount) > 0 || Number(tax_2_pct) > 0),
    ...(line.bills && { bills: line.bills }),
  }
}

/** An amount in a field that stays empty where there is none. */
export function filled(amount: number | null | undefined): string {
  return Number(amount) ? String(amount) : ''
}
