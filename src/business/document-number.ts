interface Counting {
  /** An empty prefix is a choice; only a missing one has the default. */
  invoice_prefix?: string | null
  next_invoice_no?: number | string | null
  estimate_prefix?: string | null
  next_estimate_no?: number | string | null
}

/** The number of the next invoice as far as the page knows. Only the backend gives numbers out. */
export function nextInvoiceNumber(settings: Counting): string {
  return invoiceNumber(settings, next(settings.next_invoice_no))
}

function invoiceNumber({ invoice_prefix: prefix }: Counting, count: number): string {
  return documentNumber(prefix ?? 'INV-', count)
}

export function nextEstimateNumber(settings: Counting): string {
  return estimateNumber(settings, next(settings.next_estimate_no))
}

export function estimateNumber({ estimate_prefix: prefix }: Counting, count: number): string {
  return documentNumber(prefix ?? 'EST-', count)
}

function next(count: number | string | null | undefined): number {
  return Math.trunc(Number(count)) || 1
}

function documentNumber(prefix: string, count: number): string {
  return prefix + String(count).padStart(6, '0')
}
