import { supa } from '../client'
import { currencySign, today10 } from '../format'
import type { Database } from '../tables'

/** What a list is asked for. Without anything it answers its first rows. */
export interface Asked {
  /** What a row must say somewhere, ignoring case. */
  search?: string
  /** The states that a row may be in; none for all. */
  states?: string[]
  /** The column to sort by; the latest or largest lead unless it goes `up`. */
  sort?: string
  up?: boolean
  /** Where the portion before ended. */
  after?: unknown[] | null
  most?: number
  /** Only this record, as the list shows it now. */
  id?: string
  /** Counts the records of each state, whatever else is asked for. */
  counted?: boolean
}

export interface Portion<Row> {
  rows: Row[]
  /** Where the next portion begins; nothing at the end. */
  next: unknown[] | null
  /** How many records there are in each state, where that was asked for. */
  counts?: Record<string, number> | null
}

/** Reads a portion of a business's list. */
export type Source<Row> = (business: string, asked: Asked) => Promise<Portion<Row>>

type Procedures = Database['public']['Functions']
type Listing = { [Name in keyof Procedures]: 'p_asked' extends keyof Procedures[Name]['Args'] ? Name : never }

/** A list that the database holds, by its procedure over `wf.portion`. Without a business it is the list of all. */
export function stored<Row>(procedure: Listing[keyof Listing]): Source<Row> {
  return async (business, asked) => {
    const search = asked.search && unsigned(asked.search)
    const listing = { p_owner: business || null, p_today: today10(), p_asked: { ...asked, search } as never }
    const { data, error } = await supa.rpc(procedure, listing)
    if (error) throw new Error(error.message)
    return data
  }
}

const SIGNED = /^(-?)([^\d\s-]*)\s*(-?\d[\d.,'’\s]*)([^\d\s]*)$/

/**
 * An amount as lists show it, without the sign of its currency, which isn't stored. Whatever somebody wrote with that sign holds
 * the amount alone, too.
 */
function unsigned(search: string): string {
  const [, minus = '', before = '', amount = '', after = ''] = SIGNED.exec(search) ?? []
  // With something on both sides it is part of a text: “$50 off”.
  if (before && after) return search
  const sign = before + after
  if (sign !== currencySign().trim() && !/^\p{L}*\p{Sc}\p{L}*$/u.test(sign)) return search
  // As thousands are written in India and Switzerland, no search finds them.
  return minus + (/['’]|,\d\d,/.test(amount) ? amount.replace(/['’,]/g, '') : amount.trim())
}

/** Most rows that the database answers at once. */
export const MOST = 1000

/** All rows that are asked for, or a failure: never a part of them. */
export async function readWhole<Row>(source: Source<Row>, business: string, asked: Asked): Promise<Row[]> {
  const rows: Row[] = []
  let after: Asked['after']
  do {
    const portion = await source(business, { ...asked, after, most: MOST })
    for (const row of portion.rows) rows.push(row)
    after = portion.next
  } while (after)
  return rows
}
