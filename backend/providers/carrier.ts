import { readBody } from '../http'

/** A message as the outbox keeps it. */
export interface Message {
  id: string
  kind: 'mail' | 'text' | 'push'
  recipient: string
  reply_to: string | null
  subject: string | null
  body: string
  /** The name it is sent under. */
  sent_as: string | null
  /** The person who hears of it when it can't be delivered. */
  sender: string | null
  /** The language of whoever gets it, where that isn't written in it yet. */
  language: string | null
  created_at: Date
}

/** A service that messages are handed to. */
export interface Carrier {
  service: string
  /** It knows a message again that it is given twice, so that one whose answer got lost can be handed over once more. */
  recognises: boolean
  /** Answers the service's name for the message, or throws `NotSent`. */
  carry(message: Message): Promise<string | null>
}

/**
 * What became of a message that didn't go out: it may go "later", it is "refused" for good, or it is "unclear" whether
 * the service has it, because the answer never came.
 */
export class NotSent extends Error {
  constructor(
    readonly outcome: 'later' | 'refused' | 'unclear',
    message: string,
    readonly code?: string | number,
  ) {
    super(message)
  }
}

/** How a try ended: the service's name for the message, if it gave one, or why it didn't go out. */
export type Outcome = string | null | NotSent

// Faults from before the request left.
const NEVER_REACHED = [
  'ECONNREFUSED',
  'ENOTFOUND',
  'EAI_AGAIN',
  'EHOSTUNREACH',
  'ENETUNREACH',
  'UND_ERR_CONNECT_TIMEOUT',
]

/** Push services are named by the device: one could answer without end. */
const LONGEST_ANSWER = 1024 * 1024

/** Hands something to a service over the web. Answers whatever it says, or throws when it says nothing. */
export async function ask({ service, recognises }: Omit<Carrier, 'carry'>, url: string, request: RequestInit) {
  try {
    const response = await fetch(url, { redirect: 'error', signal: AbortSignal.timeout(30_000), ...request })
    return { status: response.status, text: (await readBody(response, LONGEST_ANSWER)).toString('utf8') }
  } catch (error) {
    const code = ((error as Error).cause as { code?: string } | undefined)?.code ?? ''
    const again = recognises || NEVER_REACHED.includes(code)
    throw new NotSent(again ? 'later' : 'unclear', `${service} can’t be reached`)
  }
}

export function readAnswer(text: string): Record<string, any> {
  try {
    return JSON.parse(text) ?? {}
  } catch {
    return {}
  }
}
