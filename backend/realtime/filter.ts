const OPERATORS = ['eq', 'neq', 'lt', 'lte', 'gt', 'gte', 'in'] as const

/** Which rows a feed is about: `recipient=eq.5`, `status=in.(open,new)`. */
export interface Filter {
  column: string
  operator: (typeof OPERATORS)[number]
  values: string[]
}

/** Every change is held against each of them; the hosted service takes as many. */
const MOST_VALUES = 100

export function parseFilter(text: string): Filter | null {
  const [, column, operator, value] = /^(\w+)=(\w+)\.(.*)$/s.exec(text) ?? []
  if (!column || !OPERATORS.includes(operator as any)) return null
  if (operator !== 'in') return { column, operator: operator as Filter['operator'], values: [value!] }
  const [, list] = /^\((.*)\)$/s.exec(value!) ?? []
  const values = list?.split(',', MOST_VALUES + 1).map((one) => one.trim())
  return values && values.length <= MOST_VALUES ? { column, operator, values } : null
}

export function matches({ column, operator, values }: Filter, row: Record<string, unknown>): boolean {
  const actual = row[column]
  if (actual === null || actual === undefined) return false
  const compared = values.map((value) => compare(actual, value))
  if (operator === 'neq') return compared[0] !== 0
  if (operator === 'lt') return compared[0]! < 0
  if (operator === 'lte') return compared[0]! <= 0
  if (operator === 'gt') return compared[0]! > 0
  if (operator === 'gte') return compared[0]! >= 0
  return compared.includes(0)
}

/** Below, equal or above; numbers by their value, everything else as text. */
function compare(actual: unknown, value: string): number {
  const [one, other] = typeof actual === 'number' ? [actual, Number(value)] : [String(actual), value]
  return one === other ? 0 : one < other ? -1 : 1
}
