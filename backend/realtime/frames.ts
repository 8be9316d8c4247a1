/** One message of the websocket, in either direction. */
export interface Frame {
  /** Which joining of the channel it belongs to. */
  joining: string | null
  /** What an answer refers to. */
  reference: string | null
  topic: string
  event: string
  payload: any
}

export function readFrame(text: string): Frame | null {
  try {
    const [joining, reference, topic, event, payload] = JSON.parse(text)
    return typeof topic === 'string' && typeof event === 'string'
      ? { joining, reference, topic, event, payload: payload ?? {} }
      : null
  } catch {
    return null
  }
}

export function writeFrame({ joining, reference, topic, event, payload }: Frame): string {
  return JSON.stringify([joining, reference, topic, event, payload])
}
