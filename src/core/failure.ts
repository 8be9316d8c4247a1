/** What a server between here and the backend says when it has waited long enough: a page, a few words or nothing at all. */
const GIVEN_UP = /^\s*(<|$)|gateway|upstream|^error code: 5/i

/** Whether nobody knows what became of a request: it may have been carried out. */
export function isConnectionLost(message: string): boolean {
  return GIVEN_UP.test(message) || /fetch|network|connection dropped|\bload failed|timed out|aborted/i.test(message)
}

/** What went wrong, in words for people: those of the browser and the database help nobody. */
export function explain(message: string): string {
  if (/row-level security/i.test(message)) return 'you may look here, but not change anything.'
  if (/^insert or update .* foreign key/i.test(message)) return 'what this belongs to was deleted meanwhile.'
  return isConnectionLost(message) ? 'the connection dropped. Try again when there is signal.' : message
}

/** Why a form wasn't saved, in its own message line: what was typed is still there. */
export function whyUnsaved(
  what: string,
  { message, code }: { message: string; code?: string },
  button = 'the button',
): string {
  if (isConnectionLost(message)) {
    return `The ${what} wasn't saved because the connection dropped. Nothing is lost — press ${button} again.`
  }
  const reason = explain(message)
  // A message that stays as it is may begin with the name of a file.
  return reason === message && code !== 'stored' ? message : reason.charAt(0).toUpperCase() + reason.slice(1)
}
