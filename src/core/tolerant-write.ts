import { supa } from './client'
import { missingColumn } from './missing-column'
import { triesAgain } from './money-guard'
import type { Failure, Row } from './sync/queue'

/** `dropped` names the columns that the database lacks. The id is missing where the writer may not read the row. */
export type Written = { error: Failure; dropped: string[] } | { error: null; dropped: string[]; id?: string }

/** Inserts a row, or changes the one with this id, in a database that may lack some of its columns. */
export async function writeResilient(
  table: string,
  row: Row,
  { id, attempts = 60 }: { id?: string; attempts?: number } = {},
): Promise<Written> {
  const rest: any = triesAgain({ ...row })
  const dropped: string[] = []
  for (let attempt = 0; attempt < attempts; attempt++) {
    const rows = supa.from(table as 'jobs')
    const write = id ? rows.update(rest).eq('id', id) : rows.insert(rest)
    const { data, error } = await write.select('id').maybeSingle()
    if (!error) return { error: null, dropped, id: data?.id }
    const column = missingColumn(error.message)
    if (!column || !(column in rest)) return { error, dropped }
    delete rest[column]
    dropped.push(column)
  }
  return { error: { message: 'Too many unknown columns — please finish the database setup.' }, dropped }
}

export function insertResilient(table: string, row: Row): Promise<Written> {
  return writeResilient(table, row)
}
