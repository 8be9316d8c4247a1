import { Refusal } from '../http'
import { ofPlace, spend } from '../limits'
import { LARGEST_FROM_STRANGERS } from './body'
import type { Query } from './service'

// What people send who aren't signed in is kept as well, so that it is limited.

/** By its length: 20 MB an hour and place. */
export function limitLength({ request, caller, sender, database }: Query): void {
  if (caller.role !== 'anon' || request.method === 'GET' || request.method === 'HEAD') return
  const length = Number(request.headers.get('content-length') ?? LARGEST_FROM_STRANGERS)
  // The smallest row takes its room, too.
  const cost = Math.max(length, 2000)
  refuse(spend({ database }, [ofPlace(sender, 'sent', { most: 20_000_000, seconds: 3600, cost })]))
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
