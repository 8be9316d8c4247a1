/*
 * Repeats an insert, each time without the column that the error message names as unknown, until
 * the row goes in or another failure comes back.
 */
import { supa } from '../client'
import type { Failure, Row } from './queue'

const MOST_ATTEMPTS = 60
const UNKNOWN_COLUMN = [/Could not find the '([^']+)' column/, /column "([^"]+)" of relation/, /'([^']+)' column/]

/** Inserts a row into a database that may lack some of its columns, and says which were left out. */
export async function insertResilient(
  table: string,
  row: Row,
): Promise<{ error: Failure | null; dropped: string[]; id?: string }> {
  // A copy, so the caller's row keeps the columns deleted below.
  const rest = { ...row }
  const dropped: string[] = []
  for (let attempt = 0; attempt < MOST_ATTEMPTS; attempt++) {
    const { data, error } = await supa
      .from(table as 'jobs')
      .insert(rest)
      .select('id')
      .maybeSingle()
    if (!error) return { error: null, dropped, id: data?.id }
    const column = unknownColumn(error.message)
    // Without a key to delete, the next attempt would send the same row again, so the failure goes
    // back as it is.
    if (!column || !(column in rest)) return { error, dropped }
    delete rest[column]
    dropped.push(column)
  }
  return { error: { message: 'Too many unknown columns — please finish the database setup.' }, dropped }
}

/**
 * For example, column "phase" of relation "jobs" does not exist gives phase.
 */
export function unknownColumn(message: string): string | undefined {
  for (const form of UNKNOWN_COLUMN) {
    const name = form.exec(message)?.[1]
    if (name) return name
  }
}
