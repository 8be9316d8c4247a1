import { isOffline } from '../core/sync/replay'

interface Failure {
  message: string
  code?: string
}

/** What a failed request means to the person: `missing` is said when the database doesn't know the procedure yet. */
export function explain(error: Failure, procedure: string, said: { missing: string; failed: string }): string {
  const outdated = new RegExp(`${procedure}|function|schema|does not exist`, 'i')
  if (isOffline() || /fetch|network/i.test(error.message)) {
    return `${said.failed}: there is no connection right now. Nothing is lost — try again when there is signal.`
  }
  return outdated.test(error.message) ? said.missing : `${said.failed}: ${error.message}`
}
