/** The text as a pattern that matches only itself; "*" can't be escaped and stands for any one sign. */
export function likeLiterally(text: string): string {
  return text.replace(/[\\%_]/g, '\\$&').replaceAll('*', '_')
}

/** The same within the quotes that a condition with commas needs. */
export const quotedLiterally = (text: string) => likeLiterally(text).replace(/["\\]/g, '\\$&')

/** Whether two names are the same, ignoring case. The database compares alike (`wf.as_sought`). */
export const isSameName = (one: string, other: string) => one.trim().toLowerCase() === other.trim().toLowerCase()

/** The row of that name, ignoring case: a pattern can find others besides. */
export function withName<Row extends { name: string }>(rows: Row[] | null, name: string): Row | null {
  return rows?.find((row) => isSameName(row.name, name)) ?? null
}

/** A text that is found anywhere in one of these columns, ignoring case. "%" and "," also find a blank in their place. */
export function anywhereIn(columns: string[], text: string): string {
  const pattern = text.replace(/[\\_]/g, '\\$&').replace(/[%,*]/g, '_')
  const quoted = `"%${pattern.replace(/["\\]/g, '\\$&')}%"`
  return columns.map((column) => `${column}.ilike.${quoted}`).join()
}
