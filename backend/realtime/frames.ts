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

/** A broadcast: what is sent travels on as it came, be it JSON or not. */
export interface Broadcast {
  joining: string
  reference: string
  topic: string
  event: string
  encoding: number
  content: Buffer
}

const BROADCAST_IN = 3
const BROADCAST_OUT = 4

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

/** Kind, five lengths and the encoding in a byte each, then the texts of those lengths and the content. */
export function readBroadcast(data: Buffer): Broadcast | null {
  if (data[0] !== BROADCAST_IN || data.length < 7) return null
  let at = 7
  const [joining, reference, topic, event, extras] = [...data.subarray(1, 6)].map((length) =>
    data.toString('latin1', at, (at += length)),
  ) as [string, string, string, string, string]
  if (at > data.length || extras === undefined) return null
  return { joining, reference, topic, event, encoding: data[6]!, content: data.subarray(at) }
}

export function writeBroadcast({ topic, event, encoding, content }: Broadcast): Buffer {
  const head = Buffer.from([BROADCAST_OUT, topic.length, event.length, 0, encoding])
  return Buffer.concat([head, Buffer.from(topic + event, 'latin1'), content])
}
