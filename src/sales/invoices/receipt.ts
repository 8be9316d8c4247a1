import { supa } from '../../core/client'

/** Issues the sales receipt of a fully paid invoice, unless it has one. The payment stands whatever becomes of it. */
export async function autoIssueReceipt(invoice: { id?: string } | null | undefined): Promise<void> {
  if (!invoice?.id) return
  try {
    await supa.rpc('issue_invoice_receipt', { p_invoice: invoice.id })
  } catch {
    // It can be written by hand.
  }
}
