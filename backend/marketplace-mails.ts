/*
 * Turns pending rows of marketplace_outbox into finished letters in local.outbox. A run takes up
 * to 100 rows, oldest first, looks up the words for each event in MAILS, sets them under one
 * letterhead and links the new outbox row back through the column mail. That column is what tells
 * a written row from an unwritten one, so a run can stop anywhere and the next one carries on with
 * the rest.
 */
import type { Context } from './context'
import { type Letter, letter } from './providers/letter'
import { letterheadOf, signature } from './providers/letterhead'
import type { Work } from './scheduled-work'

interface JobMail {
  id: string
  event: string
  to_email: string
  client_id: string | null
  job_id: string | null
  /**
   * Its keys depend on the event and the type checks none of them: 'job posted' reads title, trade
   * and city, 'business chosen' reads title, connection and fee. A missing title would be mailed
   * as the word “undefined”.
   */
  payload: Record<string, any>
}

type Words = Letter & { subject: string }

/** What homeowners and businesses are written about a job. Nobody learns here how to reach the other. */
const MAILS: Record<string, (mail: JobMail, origin: string) => Words> = {
  'job posted': ({ payload: { title, trade, city }, job_id, client_id }, origin) => ({
    subject: `New homeowner job: ${title}`,
    text: [`A homeowner in ${city} needs work done: ${title} (${trade}).`, 'Showing interest is free.'],
    button: { label: 'See the job', address: boardOf(origin, client_id, job_id) },
    note: 'You get at most ten of these a day. Settings → Homeowner work switches them off.',
  }),
  'business chosen': ({ payload: { title, connection, fee }, client_id }, origin) => ({
    subject: `A homeowner chose you: ${title}`,
    text: [
      `You were chosen for “${title}”.`,
      fee > 0
        ? `Their contact details open once the connection fee of $${Number(fee).toFixed(2)} is settled. You can write to them now.`
        : 'Their contact details are open to you now.',
    ],
    button: { label: 'Get in touch', address: boardOf(origin, client_id, `c/${connection}`) },
  }),
  'interest shown': (mail, origin) => ({
    subject: `${mail.payload.business} would like to do your job`,
    text: [
      `${mail.payload.business} is interested in “${mail.payload.title}”.`,
      ...(mail.payload.message ? [`They write: “${mail.payload.message}”`] : []),
      'You decide whom you want to talk to. Until then nobody sees your name or how to reach you.',
    ],
    button: { label: 'See who replied', address: jobOf(mail, origin) },
  }),
  'choice confirmed': (mail, origin) => ({
    subject: `You chose ${mail.payload.business}`,
    text: [`${mail.payload.business} knows that you would like to talk about “${mail.payload.title}”.`],
    button: { label: 'Write to them', address: jobOf(mail, origin) },
  }),
  'link lost': (mail, origin) => ({
    subject: `Your job: ${mail.payload.title}`,
    text: ['You asked for the link to your job. Here it is.'],
    button: { label: 'Open your job', address: jobOf(mail, origin) },
  }),
}

/**
 * Business b1 with the record c/9 gives /app/dashboard.html?as=b1#view-mkt-jobs/c/9. A null would
 * be written out as the word “null”, so mails to a business need their client_id.
 */
const boardOf = (origin: string, business: string | null, record: string | null) =>
  `${origin}/app/dashboard.html?as=${business}#view-mkt-jobs/${record}`

/** On the homeowners' own site; without one, on the page that stands in for it. */
const jobOf = ({ payload, job_id }: JobMail, origin: string) =>
  payload.link ?? `${origin}/homeowner/${job_id ?? payload.job}`

/** Writes the mails about homeowners' jobs as they come up. */
export const jobMails: Work = {
  name: 'marketplace_mails',
  schedule: '* * * * *',
  every: 5000,
  run: writeJobMails,
}

/** Files each mail in the outbox, which gets it out. Both happen or neither, so that none goes twice. */
export async function writeJobMails(context: Context): Promise<boolean> {
  // Nothing is locked here, so two runs may read the same rows; the statement that files a mail
  // checks again.
  const { rows } = await context.database.query<JobMail>(
    `select id, event, to_email, client_id, job_id, payload from marketplace_outbox
     where status = 'pending' and mail is null order by created_at limit 100`,
  )
  if (!rows.length) return false
  const head = await letterheadOf(context)
  for (const mail of rows) {
    // How to reach it stays unsaid.
    mail.payload.business = signature(mail.payload.business ?? '', 'a business', ['Wrenfold', head.name])
    // There is no fallback for an event without an entry in MAILS: the call throws and ends the
    // run. A new kind of event needs its words here before rows of it are written.
    const { subject, ...words } = MAILS[mail.event]!(mail, context.origin)
    // The lock in due makes a second run wait; it then finds mail set, due comes out empty, and
    // neither the insert nor the update touches anything. Line breaks in a subject become single
    // spaces, because a mail header is one line.
    await context.database.query(
      `with due as (select id from marketplace_outbox where id = $1 and mail is null for update),
         filed as (insert into local.outbox (kind, recipient, subject, body, sent_as, state, due_at)
           select 'mail', $2, $3, $4, $5, 'waiting', now() from due returning id)
       update marketplace_outbox set mail = (select id from filed) where id in (select id from due)`,
      [mail.id, mail.to_email, subject.replace(/\s+/g, ' '), letter(head, words), head.name],
    )
  }
  // Also true when more than 100 rows were waiting and some are left for the next run.
  return true
}
