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

/** A change of a row, for one of the channels that hear of it. What it says is written once for all of them. */
export function writeChange({ joining, topic }: Pick<Frame, 'joining' | 'topic'>, ids: number[], data: string): string {
  const [start, rest] = [JSON.stringify([joining, null, topic, 'postgres_changes']), JSON.stringify(ids)]
  return `${start.slice(0, -1)},{"ids":${rest},"data":${data}}]`
}
