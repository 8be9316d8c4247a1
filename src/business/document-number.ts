interface Counting {
  /** An empty prefix is a choice; only a missing one has the default. */
  invoice_prefix?: string | null
  next_invoice_no?: number | string | null
}

/** The number of the next invoice as far as the page knows. Only the backend gives numbers out. */
export function nextInvoiceNumber(settings: Counting): string {
  return invoiceNumber(settings, Math.trunc(Number(settings.next_invoice_no)) || 1)
}

export function invoiceNumber({ invoice_prefix: prefix }: Counting, count: number): string {
  return documentNumber(prefix ?? 'INV-', count)
}

function documentNumber(prefix: string, count: number): string {
  return prefix + String(count).padStart(6, '0')
}
