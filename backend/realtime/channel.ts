import type { Caller } from '../database'
import { type Filter, matches, parseFilter } from './filter'

/** What the trigger tells of a changed row; long values of `row` are cut. */
export interface Change {
  table: string
  type: 'INSERT' | 'UPDATE' | 'DELETE'
  at: string
  key: Record<string, unknown>
  /** How long the row is. */
  size: number
  row?: Record<string, unknown>
}

/** One feed that a channel listens to, as the client asked for it. */
export interface Feed {
  id: number
  event: string
  schema: string
  table?: string
  filter?: string
}

export interface Channel {
  topic: string
  joining: string | null
  caller: Caller | null
  feeds: Feed[]
  filters: Map<Feed, Filter>
}

const MOST_FEEDS = 20

/**
 * The channel that a client asks to join, or why it can't. Its name opens nothing: a channel carries the changes of
 * rows that the caller may read, and no messages from one client to another.
 */
export function openChannel(
  topic: string,
  joining: string | null,
  config: any,
  caller: Caller | null,
): Channel | string {
  if (!caller) return 'The access token is invalid or has expired'
  if (caller.role === 'anon') return 'Live feeds are for people who are signed in'
  if (config?.private) return 'Private channels are not available here'
  const asked = config?.postgres_changes ?? []
  if (!Array.isArray(asked) || asked.length > MOST_FEEDS || !asked.every(isFeed)) return 'The feeds are malformed'
  const feeds = asked.map(({ event, schema, table, filter }, at) => ({ id: at + 1, event, schema, table, filter }))
  const filters = new Map<Feed, Filter>()
  for (const feed of feeds) {
    if (!feed.filter) continue
    const filter = parseFilter(feed.filter)
    if (!filter) return `The filter "${feed.filter}" is not understood`
    filters.set(feed, filter)
  }
  return { topic, joining, caller, feeds, filters }
}

function isFeed(asked: any): asked is Omit<Feed, 'id'> {
  const isText = (value: unknown) => typeof value === 'string'
  return (
    isText(asked?.event) &&
    isText(asked.schema) &&
    [asked.table, asked.filter].every((value) => !value || isText(value))
  )
}

/** The feeds of a channel that a change belongs to. */
export function feedsOf({ feeds, filters }: Channel, { table, type, key, row = key }: Change): number[] {
  return feeds
    .filter(
      (feed) =>
        (feed.event === '*' || feed.event.toUpperCase() === type) &&
        (feed.schema === '*' || feed.schema === 'public') &&
        (!feed.table || feed.table === '*' || feed.table === table) &&
        (!filters.has(feed) || matches(filters.get(feed)!, row)),
    )
    .map(({ id }) => id)
}

export function expired({ claims }: Caller, now = Date.now()): boolean {
  return typeof claims.exp === 'number' && claims.exp * 1000 <= now
}
