type Heard = (written: string) => void

const listeners = new Set<Heard>()

/** Hears of each write of this page that the backend took: the table, or "rpc/" and the procedure. */
export function onWrite(listener: Heard): void {
  listeners.add(listener)
}

const followers = new Set<Heard>()

/** Hears of each kind of records of which the page asks anew, because they may be others by now. */
export function onRenewal(follower: Heard): void {
  followers.add(follower)
}

export function renewed(kind: string): void {
  for (const follower of followers) follower(kind)
}

/** A way to the backend that tells of the writes that went by it. */
export function tellingOfWrites(send: typeof fetch): typeof fetch {
  return async (input, init) => {
    const answer = await send(input, init)
    const [, written] = /\/rest\/v1\/([^?]+)/.exec(input instanceof Request ? input.url : String(input)) ?? []
    if (written && answer.ok && !['GET', 'HEAD'].includes(init?.method ?? 'GET')) {
      for (const listener of listeners) listener(written)
    }
    return answer
  }
}
