/** The fields that say something else than the stored record. */
export function changesTo<Row extends object>(stored: Row, entered: Partial<Row>): Partial<Row> {
  const isNew = ([column, value]: [string, unknown]) => !isSame(value, stored[column as keyof Row])
  return Object.fromEntries(Object.entries(entered).filter(isNew)) as Partial<Row>
}

function isSame(one: unknown, other: unknown): boolean {
  return JSON.stringify(one ?? null) === JSON.stringify(other ?? null)
}
