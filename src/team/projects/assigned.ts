/*
 * Builds the mail that tells a person about a new project and hands it to `notifyEmail` without
 * waiting. Missing names fall back to general words, so the sentences stay whole.
 */
import { notifyEmail } from '../../business/messages'
import { settingsOf } from '../../business/settings'
import { APP_BASE } from '../../core/client'
import { html } from '../../core/html'
import type { Person } from './project'

/** Mails somebody that they were put on a project. Nobody waits for it. */
export function notifyAssign(
  person: Person | undefined,
  business: string,
  name?: string | null,
  address?: string | null,
): void {
  // Covers an unknown person as well as one without an address.
  if (!person?.email) return
  const employer = settingsOf(business).business_name || 'Your employer'
  const job = name || 'a job'
  const clock = `${APP_BASE}/app/worker-login.html`
  // The greeting takes the first word of the name: " Ana Lopez" becomes "Ana", a blank name
  // "there".
  notifyEmail(
    person.email,
    `${employer} assigned you to ${job}`,
    html`<p>Hi ${person.full_name?.trim().split(/\s+/)[0] || 'there'},</p>
<p><b>${employer}</b> has assigned you to the job <b>${job}</b>${address && ` (${address})`}.</p>
<p>Open your time clock to see it and clock in when you're on site:</p>
<p><a href="${clock}">${clock.replace(/^https?:\/\//, '')}</a></p>`,
  )
}
