import { Refusal } from '../http'
import { ofPlace, spend } from '../limits'
import { LARGEST, LARGEST_FROM_STRANGERS } from './body'
import type { Query } from './service'

// What people send who aren't signed in is kept as well, so that it is limited.

/** By its length: 20 MB an hour and place. Of somebody who is signed in half a gigabyte a day: rows have no other allowance. */
export function limitLength({ request, caller, sender, database }: Query): void {
  if (caller.role === 'service_role' || request.method === 'GET' || request.method === 'HEAD') return
  const isStranger = caller.role === 'anon'
  // A deletion has no body. One that doesn't say how long it is may be of any length.
  const unknown = request.headers.has('transfer-encoding') ? (isStranger ? LARGEST_FROM_STRANGERS : LARGEST) : 0
  const length = Number(request.headers.get('content-length') ?? unknown)
  // The smallest row takes its room, too.
  const cost = Math.max(length, 2000)
  const limit = isStranger
    ? ofPlace(sender, 'sent', { most: 20_000_000, seconds: 3600, cost })
    : { key: `sent by ${caller.claims.sub}`, most: 500_000_000, seconds: 86_400, cost }
  refuse(spend({ database }, [limit]))
}

/** A business takes so many requests an hour and no more, so that few places may not use them all up. */
const REQUESTS = /^submit_(quote|service)_request$/

/**
 * By its number: reviews, applications, requests … each kind has room for a house with many people in it. Procedures that
 * only read are declared `stable` and not counted.
 */
export function limitNumber({ name, caller, sender, database }: Query): void {
  if (caller.role !== 'anon') return
  refuse(spend({ database }, [ofPlace(sender, name, { most: REQUESTS.test(name) ? 10 : 50, seconds: 3600 })]))
}

function refuse(wait: number): void {
  if (wait === 0) return
  const message = `That was a lot at once. Please try again in ${Math.ceil(wait / 60)} minutes.`
  throw new Refusal(429, { code: '429', message, details: null, hint: null })
}
