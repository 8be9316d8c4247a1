import { Refusal } from '../http'

/** `a.eq.1`, `not.and(…)`: what a row has to fulfil. */
export type Condition =
  | { column: string; negated: boolean; operator: string; value: string | string[] }
  | { junction: 'and' | 'or'; negated: boolean; conditions: Condition[] }

export interface Selected {
  column: string
  alias: string | null
}

export interface Order {
  column: string
  descending: boolean
  nulls: 'first' | 'last' | null
}

export interface Asked {
  selected: Selected[]
  conditions: Condition[]
  order: Order[]
  limit: number | null
  offset: number
}

const QUOTED = /"((?:[^"\\]|\\.)*)"/y
const QUOTED_WHOLE = /"((?:[^"\\]|\\.)*)"(?=[,)]|$)/y
const NAME = /[^",().:]+/y
const JUNCTION = /^(not\.)?(and|or)$/
const DEEPEST = 20
/** Each row is held against each of them, and looking through a text takes longest. */
const MOST_CONDITIONS = 50
const MOST_PATTERNS = 12
const NO_FILTERS = new Set(['select', 'order', 'limit', 'offset', 'columns', 'on_conflict', 'apikey'])

/** Reads the parameters of an address. Those named in `except` belong to a procedure. */
export function readAsked(parameters: URLSearchParams, range: string | null, except: string[] = []): Asked {
  const conditions: Condition[] = []
  for (const [name, text] of parameters) {
    if (NO_FILTERS.has(name) || except.includes(name)) continue
    conditions.push(JUNCTION.test(name) ? readJunction(name, text) : readFilter(name, text))
  }
  requireFew(conditions)
  const [, first, last] = range?.match(/^(?:items=)?(\d+)-(\d*)$/) ?? []
  const offset = readNumber(parameters.get('offset')) ?? Number(first ?? 0)
  return {
    selected: readSelected(parameters.get('select') || '*'),
    conditions,
    order: readOrder(parameters.get('order') ?? ''),
    limit: readNumber(parameters.get('limit')) ?? (last ? Number(last) - Number(first) + 1 : null),
    offset,
  }
}

function requireFew(conditions: Condition[]): void {
  const operators = operatorsIn(conditions)
  const patterns = operators.filter((operator) => operator.endsWith('like'))
  if (operators.length <= MOST_CONDITIONS && patterns.length <= MOST_PATTERNS) return
  throw new Refusal(400, {
    code: '54000',
    message: `A request can have ${MOST_CONDITIONS} conditions at most, ${MOST_PATTERNS} of them with patterns`,
    details: null,
    hint: 'Compare a column with many values by "in".',
  })
}

function operatorsIn(conditions: Condition[]): string[] {
  return conditions.flatMap((condition) =>
    'column' in condition ? [condition.operator] : operatorsIn(condition.conditions),
  )
}

/** The parameters of a procedure in an address: what isn't written as a filter. */
export function parametersIn(parameters: URLSearchParams): string[] {
  const filter = /^(not\.)?(eq|neq|gt|gte|lt|lte|like|ilike|in|is|cs|cd|ov)\./
  return [...parameters]
    .filter(([name, text]) => !NO_FILTERS.has(name) && !JUNCTION.test(name) && !filter.test(text))
    .map(([name]) => name)
}

/** `a,"b c"`: the names of columns. */
export function readNames(text: string): string[] {
  if (text === '') return []
  const cursor = open(text, 'columns')
  const names = [readName(cursor)]
  while (cursor.take(',')) names.push(readName(cursor))
  cursor.end()
  return names
}

/** The columns that the conditions speak of. */
export function columnsIn(conditions: Condition[]): string[] {
  return conditions.flatMap((condition) =>
    'column' in condition ? [condition.column] : columnsIn(condition.conditions),
  )
}

function readSelected(text: string): Selected[] {
  const cursor = open(text, 'select parameter')
  const selected: Selected[] = []
  do {
    const name = readName(cursor)
    const column = cursor.take(':') ? readName(cursor) : name
    if (cursor.take('(')) {
      throw new Refusal(400, {
        code: 'PGRST200',
        message: `Could not find a relationship to '${column}' in the schema cache`,
        details: 'Rows of other tables are read with a request of their own.',
        hint: null,
      })
    }
    const alias = column === name ? null : name
    if (alias !== null && !/^\w{1,63}$/.test(alias)) cursor.fail()
    selected.push({ column, alias })
  } while (cursor.take(','))
  cursor.end()
  // Under a thousand other names, one long text would be an answer of gigabytes.
  if (new Set(selected.map(({ column }) => column)).size < selected.length) {
    throw new Refusal(400, { code: '54000', message: 'Ask for each column once', details: null, hint: null })
  }
  return selected
}

function readOrder(text: string): Order[] {
  if (text === '') return []
  const cursor = open(text, 'order')
  const order: Order[] = []
  do {
    const column = readName(cursor)
    const direction = cursor.match(/\.(asc|desc)/y)?.[1]
    const nulls = cursor.match(/\.nulls(first|last)/y)?.[1] as 'first' | 'last' | undefined
    order.push({ column, descending: direction === 'desc', nulls: nulls ?? null })
  } while (cursor.take(','))
  cursor.end()
  return order
}

function readNumber(text: string | null): number | null {
  if (text === null) return null
  if (!/^\d{1,15}$/.test(text)) throw refuse(text, 'limit or offset', 0)
  return Number(text)
}

function readFilter(name: string, text: string): Condition {
  const cursor = open(text, 'filter')
  const { negated, operator } = readOperator(cursor)
  const value = operator === 'in' ? readList(cursor) : cursor.match(/.*/sy)![0]
  cursor.end()
  return { column: name, negated, operator, value }
}

function readJunction(name: string, text: string): Condition {
  const cursor = open(text, 'logic tree')
  const conditions = readConditions(cursor, 0)
  cursor.end()
  return { junction: name.endsWith('and') ? 'and' : 'or', negated: name.startsWith('not.'), conditions }
}

function readConditions(cursor: Cursor, depth: number): Condition[] {
  if (depth > DEEPEST || !cursor.take('(')) cursor.fail()
  const conditions: Condition[] = []
  do {
    const junction = cursor.match(/(not\.)?(and|or)(?=\()/y)
    if (junction) {
      const [, negated, word] = junction
      conditions.push({
        junction: word as 'and' | 'or',
        negated: Boolean(negated),
        conditions: readConditions(cursor, depth + 1),
      })
      continue
    }
    const column = readName(cursor)
    if (!cursor.take('.')) cursor.fail()
    const { negated, operator } = readOperator(cursor)
    conditions.push({ column, negated, operator, value: operator === 'in' ? readList(cursor) : readValue(cursor) })
  } while (cursor.take(','))
  if (!cursor.take(')')) cursor.fail()
  return conditions
}

function readOperator(cursor: Cursor): { negated: boolean; operator: string } {
  const [, negated, operator] = cursor.match(/(not\.)?([a-z]+)\./y) ?? cursor.fail()
  return { negated: Boolean(negated), operator: operator! }
}

function readList(cursor: Cursor): string[] {
  if (!cursor.take('(')) cursor.fail()
  if (cursor.take(')')) return []
  const values = [readValue(cursor)]
  while (cursor.take(',')) values.push(readValue(cursor))
  if (!cursor.take(')')) cursor.fail()
  return values
}

/** One value among others: in quotes when it holds a comma or a parenthesis; arrays keep their braces. */
function readValue(cursor: Cursor): string {
  const quoted = cursor.match(QUOTED_WHOLE)
  if (quoted) return unescaped(quoted[1]!)
  return (cursor.match(/\{[^{}]*\}/y) ?? cursor.match(/[^,)]*/y)!)[0]
}

function readName(cursor: Cursor): string {
  const quoted = cursor.match(QUOTED)
  if (quoted) return unescaped(quoted[1]!)
  const name = cursor.match(NAME)?.[0].trim()
  return name || cursor.fail()
}

function unescaped(text: string): string {
  return text.replace(/\\(.)/gs, '$1')
}

interface Cursor {
  match(pattern: RegExp): RegExpExecArray | null
  take(sign: string): boolean
  /** Refuses when something is left over. */
  end(): void
  fail(): never
}

function open(text: string, what: string): Cursor {
  let at = 0
  const cursor: Cursor = {
    match(pattern) {
      pattern.lastIndex = at
      const found = pattern.exec(text)
      if (found) at += found[0].length
      return found
    },
    take(sign) {
      if (!text.startsWith(sign, at)) return false
      at += sign.length
      return true
    },
    end() {
      if (at < text.length) cursor.fail()
    },
    fail() {
      throw refuse(text, what, at)
    },
  }
  return cursor
}

function refuse(text: string, what: string, at: number): Refusal {
  const shown = text.length > 200 ? `${text.slice(0, 200)}…` : text
  return new Refusal(400, {
    code: 'PGRST100',
    message: `"failed to parse ${what} (${shown})" (line 1, column ${at + 1})`,
    details: at < text.length ? `unexpected "${text[at]}"` : 'unexpected end of input',
    hint: null,
  })
}
