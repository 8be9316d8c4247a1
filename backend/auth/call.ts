import type { Context, Sender } from '../context'
import type { Caller } from '../database'

/** One request to the sign-in service. */
export interface AuthCall {
  body: Record<string, unknown>
  query: URLSearchParams
  caller: Caller
  sender: Sender
  context: Context
}

/** A refusal in the form that the client library reads; pages show the message as it stands. */
export class AuthFailure extends Error {
  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
    readonly more: Record<string, unknown> = {},
  ) {
    super(message)
  }
}
