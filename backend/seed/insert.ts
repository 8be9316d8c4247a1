import type { Connection, Row } from '../database'

/** Puts rows into a table, each with the columns it has. */
export async function insert(connection: Connection, table: string, rows: Row[], conflict = ''): Promise<void> {
  // One statement for all rows that have the same columns.
  const groups: Record<string, Row[]> = {}
  for (const row of rows) {
    const columns = Object.keys(row)
      .filter((name) => row[name] !== undefined)
      .map((name) => `"${name}"`)
      .join(', ')
    ;(groups[columns] ??= []).push(row)
  }
  for (const [columns, group] of Object.entries(groups)) {
    await connection.query(
      `insert into ${table} (${columns}) select ${columns} from jsonb_populate_recordset(null::${table}, $1::jsonb) ${conflict}`,
      [JSON.stringify(group)],
    )
  }
}

/**
 * Reads a table as people write it: a line with the columns' names, then a line a row, with bars between the cells.
 * An empty cell leaves the column to its default.
 */
export function table(text: string): Record<string, string>[] {
  const [names = [], ...lines] = text
    .trim()
    .split('\n')
    .map((line) => line.split('|').map((cell) => cell.trim()))
  return lines.map((cells) =>
    Object.fromEntries(names.map((name, column) => [name, cells[column] ?? '']).filter(([, cell]) => cell !== '')),
  )
}
