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

/**
 * A list of which somebody has changed some entries, as it is to be stored: what is stored by now, less what was taken off here,
 * plus what was added here. `before` is what was stored when they began; what was merely suggested to them counts as added.
 */
export function mergedList<Entry>(now: readonly Entry[], before: readonly Entry[], entered: readonly Entry[]): Entry[] {
  const has = (list: readonly Entry[], entry: Entry) => list.some((other) => isSame(other, entry))
  const kept = now.filter((entry) => has(entered, entry) || !has(before, entry))
  return [...kept, ...entered.filter((entry) => !has(before, entry) && !has(kept, entry))]
}
