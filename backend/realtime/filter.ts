const OPERATORS = ['eq', 'neq', 'lt', 'lte', 'gt', 'gte', 'in'] as const

/** Which rows a feed is about: `recipient=eq.5`, `status=in.(open,new)`. */
export interface Filter {
  column: string
  operator: (typeof OPERATORS)[number]
  value: string
  /** What "in" names, as text and as numbers: every change is held against the filters of everybody who listens. */
  listed: Set<unknown>
}

/** The hosted service takes as many. */
const MOST_VALUES = 100

export function parseFilter(text: string): Filter | null {
  const [, column, operator, value] = /^(\w+)=(\w+)\.(.*)$/s.exec(text) ?? []
  if (!column || !OPERATORS.includes(operator as any)) return null
  const filter = { column, operator: operator as Filter['operator'], value: value!, listed: new Set<unknown>() }
  if (operator !== 'in') return filter
  const [, list] = /^\((.*)\)$/s.exec(value!) ?? []
  const values = list?.split(',', MOST_VALUES + 1).map((one) => one.trim())
  if (!values || values.length > MOST_VALUES) return null
  return { ...filter, listed: new Set<unknown>([...values, ...values.map(Number)]) }
}

export function matches({ column, operator, value, listed }: Filter, row: Record<string, unknown>): boolean {
  const actual = row[column]
  if (actual === null || actual === undefined) return false
  if (operator === 'in') return listed.has(typeof actual === 'number' ? actual : String(actual))
  const compared = compare(actual, value)
  if (operator === 'neq') return compared !== 0
  if (operator === 'lt') return compared < 0
  if (operator === 'lte') return compared <= 0
  if (operator === 'gt') return compared > 0
  if (operator === 'gte') return compared >= 0
  return compared === 0
}

/** Below, equal or above; numbers by their value, everything else as text. */
function compare(actual: unknown, value: string): number {
  const [one, other] = typeof actual === 'number' ? [actual, Number(value)] : [String(actual), value]
  return one === other ? 0 : one < other ? -1 : 1
}
