/*
 * Sends one message to all active partners, on their dashboard and, if ticked, by email. A preview
 * comes first: it reads the roster, fills `targets` and thereby shows the send button. `send`
 * posts to exactly those partners, then `mailIt` emails under the same message id. Changing the
 * text or the email choice calls `forget`, which empties `targets` and asks for a new preview.
 * After a complete success the form is cleared; otherwise text and id stay for another try.
 */
import { logAdmin } from '../../business/audit'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { put, textIn } from '../../core/controls'
import { uuid } from '../../core/device/ids'
import { explain, isConnectionLost } from '../../core/failure'
import { firstOf } from '../../core/format'
import { callFunction } from '../../core/functions'
import { readWhole } from '../../core/lists/portions'
import { $, say } from '../../core/page'
import { on } from '../../shell/sign-in/fields'
import { ACTIVE, type Partner, roster } from './roster'
import { TEMPLATES } from './templates'

const [BODY, SUBJECT, LINE] = ['affmsg-bcast-body', 'affmsg-bcast-subject', 'affmsg-bcast-msg']

/** Characters that a message may have. */
const LONGEST = 4000

/** Whom the message goes to, from the preview until it is changed or sent. */
let targets: Partner[] = []
/** However often it is sent, it is one message: the next press reaches only those who haven't got it. */
let message = { id: uuid(), body: '' }
/**
 * Does nothing until `startAnnouncing` puts the caller's function here.
 */
let sent: () => unknown = () => {}

/**
 * `||` also passes over empty texts, so the id is the last resort.
 */
const nameOf = ({ affiliate_code, email, id }: Partner) => affiliate_code || email || id
/**
 * Serves the count in the preview; the mail function is sent no list of recipients.
 */
const takesMail = ({ email, takes_news }: Partner) => Boolean(email && takes_news)
const byMail = () => $<HTMLInputElement>('affmsg-bcast-email')!.checked

/** One message to all partners who are active. */
export function startAnnouncing(then: () => unknown): void {
  sent = then
  // The subject has no such listener: editing it keeps the preview valid, since `mailIt` reads it
  // when sending.
  on(BODY, 'input', forget)
  on('affmsg-bcast-email', 'change', () => {
    $('affmsg-bcast-mail')!.hidden = !byMail()
    forget()
  })
  for (const [button, work] of [
    ['affmsg-bcast-preview', preview],
    ['affmsg-bcast-send', send],
  ] as const) {
    on(button, 'click', () => void busy($(button), work))
  }
  on('affmsg-bcast', 'click', ({ target }) => {
    const { template } = (target as HTMLElement).closest<HTMLElement>('[data-template]')?.dataset ?? {}
    if (template) insert(TEMPLATES[template as keyof typeof TEMPLATES])
  })
  // Submitting, for example with Enter in the subject field, would otherwise reload the page and
  // lose the text.
  on('affmsg-bcast', 'submit', (event) => event.preventDefault())
}

function forget(): void {
  settle([])
}

function settle(next: Partner[]): void {
  // `targets` changes nowhere else after the start, which keeps the send button and the count in
  // step with it. Each call puts in another array and leaves the old one untouched.
  targets = next
  $('affmsg-bcast-send')!.hidden = next.length === 0
  const count = next.length && `${next.length} active ${next.length === 1 ? 'partner' : 'partners'}`
  $('affmsg-bcast-count')!.textContent = count || ''
}

function insert({ subject, text }: { subject: string; text: string }): void {
  const written = textIn(BODY).trimEnd()
  // A template goes below what is already written, after an empty line, and replaces nothing. The
  // subject is filled in just when it is blank.
  put(BODY, written ? `${written}\n\n${text}` : text)
  if (!textIn(SUBJECT).trim()) put(SUBJECT, subject)
  // Called directly instead of counting on an input event from `put`.
  forget()
  $(BODY)!.focus()
}

async function preview(): Promise<void> {
  const body = textIn(BODY).trim()
  if (!body) return say(LINE, 'Write the message first.', 'err')
  // The field stops who types, not a text that is inserted.
  const excess = body.length - LONGEST
  if (excess > 0)
    return say(LINE, `The message is ${excess} ${excess === 1 ? 'character' : 'characters'} too long.`, 'err')
  let active: Partner[]
  try {
    // The whole roster is read, not just its first portion, because the message goes to everyone
    // found here.
    active = await readWhole(roster, '', { states: ACTIVE })
  } catch (error) {
    return say(LINE, `Couldn't load the roster: ${explain((error as Error).message)}`, 'err')
  }
  // Whatever was typed meanwhile needs a preview of its own.
  if (textIn(BODY).trim() !== body) return
  settle(active)
  if (active.length === 0) return say(LINE, 'No active partners — nothing to send.')
  // With 5 active partners of whom 3 take mail, the line says "Email to 3 of 5" and adds that the
  // rest get the dashboard message only.
  const reached = active.filter(takesMail).length
  const rest = reached < active.length ? ' (the rest get the dashboard message only)' : ''
  const mail = byMail() ? `  ·  Email to ${reached} of ${active.length}${rest}` : ''
  say(LINE, `Will post to: ${active.map(nameOf).join(', ')}${mail}`)
}

async function send(): Promise<void> {
  const body = textIn(BODY).trim()
  if (!body || targets.length === 0) return
  // Kept aside, because typing during the requests below empties `targets`, while the counts have
  // to refer to those who were written to.
  const all = targets
  // The same text keeps its id for a repeated press; another text gets a new one. The empty body
  // set after a success matches no text that gets this far.
  if (message.body !== body) message = { id: uuid(), body }
  say(LINE, 'Sending…')
  const { data: reached, error } = await supa.rpc('admin_write_to_affiliates', {
    p_broadcast: message.id,
    p_body: body,
    p_affiliates: all.map(({ id }) => id),
  })
  if (error) {
    const remedy = isConnectionLost(error.message) ? ' Press “Send to all” again: nobody gets it twice.' : ''
    return say(LINE, `Couldn't send: ${explain(error.message)}${remedy}`, 'err')
  }
  // The call returns the ids of those who have the message, so whoever isn't among them was
  // missed.
  const missed = all.filter(({ id }) => !reached!.includes(id))
  // Runs after the posting, whose message id it refers to. A failed posting has returned already,
  // so no mail goes out then.
  const mail = byMail() ? await mailIt() : { note: '' }
  const count = all.length - missed.length
  const failures = missed.length > 0 ? `, ${missed.length} failed` : ''
  const label = `${count} sent${failures}${mail.note} · ${firstOf(body, 90)}`
  void logAdmin('affiliate_broadcast', 'affiliate_messages', null, label)
  const told = missed.length
    ? `Sent to ${count}, FAILED for: ${missed.map(nameOf).join(', ')} — those partners did not get it.`
    : `Sent to all ${count} active partners.`
  say(LINE, told + mail.note, missed.length > 0 || mail.failed ? 'err' : 'ok')
  // What hasn't reached everybody stays, so that the next press reaches the others.
  if (missed.length === 0 && !mail.failed && !mail.waits) {
    // The same words sent next month are another message.
    message = { id: uuid(), body: '' }
    put(BODY, '')
    forget()
  }
  // Runs after a partial success as well, but not when the posting itself failed.
  await sent()
}

/** Those who have the message get it by mail, too. */
async function mailIt(): Promise<{ note: string; failed?: boolean; waits?: boolean }> {
  const subject = textIn(SUBJECT).trim()
  // A missing subject is no failure, yet `waits` keeps the form as it is: once a subject is
  // written, another press sends the mail.
  if (!subject) return { note: ' Email NOT sent: no subject line.', waits: true }
  say(LINE, 'Emailing…')
  const { answer, failure } = await callFunction('partner-email', { type: 'broadcast', subject, broadcast: message.id })
  if (!answer) return { note: ` Email failed: ${failure}`, failed: true }
  if (answer.ok) return { note: ` Emailed ${answer.sent}.` }
  // Without addresses this is undefined or empty, and the note then falls back to the error of the
  // answer, or to "unknown".
  const missed = answer.failed?.map(({ email }: { email: string }) => email).join(', ')
  return { note: ` Emailed ${answer.sent ?? 0}, FAILED for: ${missed || answer.error || 'unknown'}`, failed: true }
}
