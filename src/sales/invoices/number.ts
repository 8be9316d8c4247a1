import { supa } from '../../core/client'

interface Settings {
  invoice_prefix?: string | null
  next_invoice_no?: number | null
}

/** The number of a new invoice. The database counts; without its answer the page's last known count has to do. */
export async function nextNumber(owner: string): Promise<string> {
  const { __clientSettings: known } = window as { __clientSettings?: Record<string, Settings> }
  const { invoice_prefix: prefix, next_invoice_no: next } = known?.[owner] ?? {}
  const { data, error } = await supa.rpc('allocate_invoice_no', { p_owner: owner })
  return numbered(prefix, (!error && data?.n) || next)
}

/** Prefix and at least six digits. An empty prefix is one, too. */
export function numbered(prefix: string | null | undefined, next: number | null | undefined): string {
  return (prefix ?? 'INV-') + String(next || 1).padStart(6, '0')
}
