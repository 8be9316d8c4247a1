import { type Written, writeResilient } from '../core/tolerant-write'

/** Inserts a document's row, or changes the one with this id. */
export function saveRow(table: 'invoices' | 'estimates', row: Record<string, unknown>, id?: string): Promise<Written> {
  return writeResilient(table, row, { id, attempts: 12 })
}
