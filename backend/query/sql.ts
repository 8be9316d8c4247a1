import { Refusal } from '../http'
import type { Column, Relation } from './catalogue'
import { type Asked, type Condition, columnsIn, type Order, type Selected } from './grammar'

/** Gives a value to the statement and answers the SQL that stands for it. */
export type Give = (value: string | string[], type: string) => string

/** Operators whose value is of the column's own type. */
const COMPARED = new Map([
  ['eq', '='],
  ['neq', '<>'],
  ['gt', '>'],
  ['gte', '>='],
  ['lt', '<'],
  ['lte', '<='],
  ['cs', '@>'],
  ['cd', '<@'],
  ['ov', '&&'],
])
const STATES = new Map([
  ['null', 'null'],
  ['not_null', 'not null'],
  ['true', 'true'],
  ['false', 'false'],
  ['unknown', 'unknown'],
])

/** Values travel beside the statement as text and become what the column holds inside the database. */
export function giver(): { give: Give; values: unknown[] } {
  const values: unknown[] = []
  const give: Give = (value, type) => {
    const list = Array.isArray(value) ? '[]' : ''
    return `$${values.push(value)}::text${list}::${type}${list}`
  }
  return { give, values }
}

export function quoted(name: string): string {
  return `"${name.replaceAll('"', '""')}"`
}

/** Every column that the request names, so that the catalogue can look for new ones. */
export function columnsOf(asked: Asked): string[] {
  const named = [...asked.selected.filter(({ column }) => column !== '*'), ...asked.order]
  return [...named.map(({ column }) => column), ...columnsIn(asked.conditions)]
}

/** Whether other tables tell something of what is selected. */
export function asksOthers(selected: Selected[], { columns }: Relation): boolean {
  const all = selected.flatMap(({ column }) => (column === '*' ? [...columns.keys()] : column))
  return all.some((name) => columns.get(name)?.told)
}

/** `row` stands for all of a row. */
export function columnList(selected: Selected[], relation: Relation, row = 'target'): string {
  return selected
    .map((one) => {
      const { column, alias } = one
      if (column === '*' && !asksOthers([one], relation)) return 'target.*'
      if (column === '*') return [...relation.columns.keys()].map((name) => known(name, relation, row)).join(', ')
      return alias ? `${known(column, relation, row)} as ${quoted(alias)}` : known(column, relation, row)
    })
    .join(', ')
}

export function whereClause(conditions: Condition[], relation: Relation, give: Give): string {
  if (!conditions.length) return ''
  return ` where ${conditions.map((condition) => conditionSql(condition, relation, give)).join(' and ')}`
}

export function orderClause(order: Order[], relation: Relation): string {
  if (!order.length) return ''
  const parts = order.map(({ column, descending, nulls }) => {
    return `${known(column, relation)}${descending ? ' desc' : ''}${nulls ? ` nulls ${nulls}` : ''}`
  })
  return ` order by ${parts.join(', ')}`
}

function conditionSql(condition: Condition, relation: Relation, give: Give): string {
  const sql =
    'junction' in condition
      ? `(${condition.conditions.map((inner) => conditionSql(inner, relation, give)).join(` ${condition.junction} `)})`
      : comparison(condition, relation, give)
  return condition.negated ? `not (${sql})` : sql
}

function comparison(condition: Extract<Condition, { column: string }>, relation: Relation, give: Give): string {
  const { operator } = condition
  const column = known(condition.column, relation)
  const { type } = relation.columns.get(condition.column) as Column
  if (operator === 'in') return `${column} = any (${give(condition.value, type)})`
  const value = condition.value as string
  const sign = COMPARED.get(operator)
  if (sign) {
    // Each entry of the one is looked for among all of the other.
    if (/^(cs|cd|ov)$/.test(operator)) requireShort(value)
    return `${column} ${sign} ${give(value, type)}`
  }
  if (operator === 'like' || operator === 'ilike') {
    const pattern = value.replaceAll('*', '%')
    return `${searched(column, pattern)} ${operator} ${give(pattern, 'text')}`
  }
  const state = operator === 'is' && STATES.get(value.toLowerCase())
  if (state) return `${column} is ${state}`
  throw new Refusal(400, {
    code: 'PGRST100',
    message: `"failed to parse filter (${operator}.${value.slice(0, 200)})" (line 1, column 1)`,
    details: operator === 'is' ? 'expecting null, not_null, true, false or unknown' : `unknown operator "${operator}"`,
    hint: null,
  })
}

const LONGEST_PATTERN = 200
const LONGEST_SEARCHED = 5000

/** A long pattern is tried at each place of a text: in one of megabytes that would hold up everybody for hours. */
function searched(column: string, pattern: string): string {
  if (!/[%_]/.test(pattern.replace(/\\./g, ''))) return column
  requireShort(pattern)
  return `left(${column}, ${LONGEST_SEARCHED})`
}

function requireShort(pattern: string): void {
  if (pattern.length <= LONGEST_PATTERN) return
  const message = `A search can have ${LONGEST_PATTERN} characters at most`
  throw new Refusal(400, { code: '54000', message, details: null, hint: null })
}

function known(column: string, relation: Relation, row = 'target'): string {
  const { told } = relation.columns.get(column) ?? {}
  if (told) return `told.${quoted(column)}(${row})`
  if (relation.columns.has(column)) return `target.${quoted(column)}`
  throw new Refusal(400, {
    code: '42703',
    message: `column ${relation.name}.${column} does not exist`,
    details: null,
    hint: null,
  })
}
