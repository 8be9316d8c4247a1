/** The text as a pattern that matches only itself; "*" can't be escaped and stands for any one sign. */
export function likeLiterally(text: string): string {
  return text.replace(/[\\%_]/g, '\\$&').replaceAll('*', '_')
}

/** The row of that name, ignoring case: a pattern can find others besides. */
export function withName<Row extends { name: string }>(rows: Row[] | null, name: string): Row | null {
  return rows?.find((row) => row.name.trim().toLowerCase() === name.trim().toLowerCase()) ?? null
}
