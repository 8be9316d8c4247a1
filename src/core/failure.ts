export function isConnectionLost(message: string): boolean {
  return /fetch|network|load failed|timed out|aborted/i.test(message)
}

/** What went wrong, in words for people: the browser's own for a lost connection help nobody. */
export function explain(message: string): string {
  return isConnectionLost(message) ? 'the connection dropped. Try again when there is signal.' : message
}
