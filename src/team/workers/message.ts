import { element } from '../manager'

/** The message line of the invitation panel. */
export function sayInvite(text: string, kind = ''): void {
  const line = element('inviteMsg')
  if (!line) return
  line.className = `msg ${kind}`
  line.textContent = text
}
