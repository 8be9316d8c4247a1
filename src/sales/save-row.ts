import { supa } from '../core/client'
import { type Failure, missingColumn } from './missing-column'

const MOST_ATTEMPTS = 12

/** Inserts a document's row, or changes the one with this id. Columns that the database lacks are left out. */
export async function saveRow(
  table: 'invoices' | 'estimates',
  row: Record<string, unknown>,
  id?: string,
): Promise<{ error: Failure } | { error: null; id: string | null }> {
  const rest: any = { ...row }
  for (let attempt = 0; attempt < MOST_ATTEMPTS; attempt++) {
    const documents = supa.from(table as 'invoices')
    const write = id ? documents.update(rest).eq('id', id) : documents.insert(rest)
    const { data, error } = await write.select('id').maybeSingle()
    if (!error) return { error: null, id: data?.id ?? null }
    const column = missingColumn(error)
    if (!column || !(column in rest)) return { error }
    delete rest[column]
  }
  return { error: { message: 'Too many unknown columns — please finish the database setup.' } }
}
