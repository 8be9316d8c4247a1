/** The fields that say something else than the stored record. */
export function changesTo<Row extends object>(stored: Row, entered: Partial<Row>): Partial<Row> {
  const isNew = ([column, value]: [string, unknown]) => !isSame(value, stored[column as keyof Row])
  return Object.fromEntries(Object.entries(entered).filter(isNew)) as Partial<Row>
}

/** Lists and records within a field are the same, too, though the database keeps their parts in an order of its own. */
export function isSame(one: unknown, other: unknown): boolean {
  return textOf(one) === textOf(other)
}

function textOf(value: unknown): string {
  return JSON.stringify(value ?? null, (_name, part) =>
    part && typeof part === 'object' && !Array.isArray(part) ? Object.fromEntries(Object.entries(part).sort()) : part,
  )
}
