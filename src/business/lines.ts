/** A line of a document as it is stored. Invoices, estimates, change orders and older documents each fill fields of their own. */
export interface StoredLine {
  item?: string | null
  desc?: string | null
  description?: string | null
  qty?: number | null
  rate?: number | null
  gst?: boolean | null
  pst?: boolean | null
  /** Older documents: the line's whole tax in percent. */
  tax?: number | null
  amount?: number | null
  /** The work that a line of a deposit, a draw or extra work asks for: what it comes to is what of that is billed. */
  bills?: string | null
}

/** What a line is called and what is said about it. Whoever shows lines reads them this way, so none loses its name. */
export function lineText({ item, desc, description }: StoredLine): { name: string; detail: string } {
  const name = String(item || desc || '')
  const detail = String(description || (item && desc) || '').trim()
  return { name, detail: detail === name.trim() ? '' : detail }
}
