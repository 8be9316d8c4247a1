import type { Connection, Row } from '../database'

/** Puts rows into a table, each with the columns it has. */
export async function insert(connection: Connection, table: string, rows: Row[]): Promise<void> {
  // One statement for all rows that have the same columns.
  const groups: Record<string, Row[]> = {}
  for (const row of rows) {
    const columns = Object.keys(row)
      .map((name) => `"${name}"`)
      .join(', ')
    ;(groups[columns] ??= []).push(row)
  }
  for (const [columns, group] of Object.entries(groups)) {
    await connection.query(
      `insert into ${table} (${columns}) select ${columns} from jsonb_populate_recordset(null::${table}, $1::jsonb)`,
      [JSON.stringify(group)],
    )
  }
}
