/*
 * Sends the mails of the partner programme, with one handler for each type that a request can
 * name. A handler calls ownerOnly first, then reads the application, the partner or the copies
 * from the database, and takes the recipient from there. The mails about a status or an identity
 * check also compare the outcome in the request with the stored one and stop if they differ. Two
 * handlers write as well: approve makes the partner in a transaction and mails afterwards, while
 * broadcast marks each copy before it is sent.
 */
import { stacked } from '../../src/business/sender'
import { html } from '../../src/core/html'
import type { User } from '../auth/users'
import type { Context } from '../context'
import { NotSent } from '../providers/carrier'
import { sendMail } from '../providers/messages'
import { admit, greet, ownerOnly, welcome } from './admission'
import { Failure, type FunctionCall, type ServerFunction, sentOrSaid } from './function'
import { linkFor } from './partner-link'

/** The mails around the partner programme, all of them sent by the owner of the platform. */
const MAILS: Record<string, ServerFunction> = {
  approve,
  broadcast,
  confirm,
  kyc_reminder: remind,
  kyc_status: tellDecision,
  status: tellStatus,
}

export const partnerEmail: ServerFunction = async (call) => {
  const { type } = call.body
  // Object.hasOwn keeps inherited names such as 'constructor' from passing as a type. After it the
  // lookup below can't miss.
  if (typeof type !== 'string' || !Object.hasOwn(MAILS, type)) throw new Failure('There is no such email.')
  return MAILS[type]!(call)
}

/**
 * A row of affiliate_applications, as far as it is used here. The email may be null, and both
 * approve and applicantOf refuse such a row.
 */
interface Applicant {
  id: string
  full_name: string | null
  email: string | null
  status: string | null
  invited_by_code: string | null
}

/**
 * Spread into what greet and welcome are given, or put behind /app/ where a mail is built here.
 */
const DASHBOARD = { page: 'affiliate.html', label: 'Open my dashboard' }
const IDENTITY = { page: 'affiliate-kyc.html', label: 'Verify my identity' }

/** Makes whoever applied a partner, also who was suspended. Of two presses the second finds them one already and sends nothing. */
async function approve(call: FunctionCall) {
  await ownerOnly(call)
  const { context, body } = call
  const { user, code, isNew } = await context.database.transaction(async (connection) => {
    // The lock holds until the transaction ends, so a second approval of the same application
    // waits and then sees the partner that the first one made.
    const { rows } = await connection.query<Applicant>(
      'select * from affiliate_applications where id = $1 for update',
      [body.application_id],
    )
    const [applicant] = rows
    if (!applicant) throw new Failure('That application is gone.')
    if (!applicant.email) throw new Failure('They gave no email address.')
    const newcomer = { email: applicant.email, name: applicant.full_name, role: 'affiliate' as const }
    let isNew = false
    const user = await admit(connection, newcomer, async ({ id, email }) => {
      // The count is 1 for a new partner and for a suspended one who is switched on again, and 0
      // for an active one, because the update has a condition; isNew rests on that. The inviting
      // code is compared without regard to case or outer spaces, and an unknown code, none or the
      // partner's own leaves the sponsor empty. Somebody who returns keeps their code and sponsor,
      // as only is_active is updated.
      const made = await connection.query(
        `insert into affiliate_profiles (user_id, code, email, sponsor_id)
         select $1, wf.new_referral_code(), $2, (select user_id from affiliate_profiles where lower(code) = lower(trim($3)) and user_id <> $1)
         on conflict (user_id) do update set is_active = true where not affiliate_profiles.is_active`,
        [id, email, applicant.invited_by_code],
      )
      isNew = made.count > 0
    })
    await connection.query(`update affiliate_applications set status = 'approved' where id = $1`, [applicant.id])
    // Read by a query of its own, since for a partner who was active already the insert touches no
    // row that it could return.
    const partner = await connection.query<{ code: string }>('select code from affiliate_profiles where user_id = $1', [
      user.id,
    ])
    return { user, code: partner.rows[0]!.code, isNew }
  })
  // From here on the transaction is committed: no mail goes out for an approval that was rolled
  // back, and a mail that fails doesn't undo the approval.
  if (!isNew) return { ok: true, code }
  const why = `You are a Wrenfold partner now. Your referral code is ${code}, and your link is on your dashboard.`
  return {
    ...(await greet(context, user, { subject: 'Welcome to the Wrenfold partner programme', why, ...DASHBOARD })),
    code,
  }
}

async function applicantOf({ context, body }: FunctionCall): Promise<Applicant & { email: string }> {
  const { rows } = await context.database.query<Applicant>('select * from affiliate_applications where id = $1', [
    body.application_id,
  ])
  const [applicant] = rows
  if (!applicant) throw new Failure('That application is gone.')
  if (!applicant.email) throw new Failure('They gave no email address.')
  // The check above narrows the property, not the whole object, so the email is set once more to
  // give it the type string.
  return { ...applicant, email: applicant.email }
}

/**
 * 'Ana' gives “Hi Ana,”, while null or an empty name gives “Hi,”.
 */
const hello = (name: string | null) => `Hi${name ? ` ${name}` : ''},`

/** Asks whoever applied whether the address is theirs. */
async function confirm(call: FunctionCall) {
  await ownerOnly(call)
  const { id, full_name, email } = await applicantOf(call)
  // This only sends the question. The application counts as confirmed once the button on the
  // linked page is pressed, which is why the link is made out to its id.
  const { tried } = await sendMail(call.context, {
    to: email,
    subject: 'Confirm your email for your Wrenfold application',
    text: {
      text: [
        hello(full_name),
        'Thank you for applying to the Wrenfold partner programme. Please confirm that this is your email address, so that our answer reaches you.',
      ],
      button: { label: 'Confirm my email', address: linkFor(call.context, 'confirm', id) },
      note: 'If you didn’t apply, ignore this email.',
    },
  })
  return sentOrSaid(await tried)
}

/** Tells whoever applied how their application stands by now. */
async function tellStatus(call: FunctionCall) {
  await ownerOnly(call)
  const { full_name, email, status } = await applicantOf(call)
  // The caller says which status they mean to tell. If they ask for 'rejected' and the row says
  // 'approved' by now, nothing is sent.
  if (status !== call.body.status) throw new Failure('The application has another status by now.')
  const isRejected = status === 'rejected'
  const { tried } = await sendMail(call.context, {
    to: email,
    subject: isRejected ? 'Your application to Wrenfold' : 'We are reviewing your application',
    text: {
      text: [
        hello(full_name),
        isRejected
          ? 'Thank you for your interest in the Wrenfold partner programme. We can’t take you on at this time.'
          : 'Thank you for applying to the Wrenfold partner programme. We are reviewing your application and will write as soon as it is decided.',
      ],
    },
  })
  return sentOrSaid(await tried)
}

/**
 * The whole row of the account with two columns of the partner's profile, so that it can be handed
 * to welcome as a User.
 */
interface Partner extends User {
  kyc_status: string
  kyc_notes: string | null
}

/** By the address that they sign in with, or the one that they applied with. */
async function partnerOf({ context, body }: FunctionCall): Promise<Partner> {
  // Two partners can match: one by the address of their account, another, whose account has a
  // different address, by the one they applied with. Descending order puts true before false, so
  // the account's match is taken.
  const { rows } = await context.database.query<Partner>(
    `select u.*, a.kyc_status, a.kyc_notes from affiliate_profiles a join auth.users u on u.id = a.user_id
     where lower(trim($1)) in (lower(u.email), lower(a.email)) order by lower(u.email) = lower(trim($1)) desc limit 1`,
    [String(body.email ?? '')],
  )
  if (!rows[0]) throw new Failure('No partner has this email address.')
  return rows[0]
}

/** Asks a partner to show who they are. */
async function remind(call: FunctionCall) {
  await ownerOnly(call)
  const partner = await partnerOf(call)
  if (partner.kyc_status === 'verified') throw new Failure('They are verified already.')
  return welcome(call.context, partner, {
    subject: 'Verify your identity for your Wrenfold payouts',
    why: 'Before we can pay out what you earn as a Wrenfold partner we need to see who you are: two photo IDs and a short video, a few minutes on a phone.',
    ...IDENTITY,
  })
}

/** Tells a partner what became of the identity check, with the reason if it has to be done again. */
async function tellDecision(call: FunctionCall) {
  await ownerOnly(call)
  const { email, kyc_status, kyc_notes } = await partnerOf(call)
  // As in tellStatus, an outcome that has changed since the caller saw it stops the mail.
  if (kyc_status !== call.body.kyc_status) throw new Failure('The check has another outcome by now.')
  const isVerified = kyc_status === 'verified'
  const { page, label } = isVerified ? DASHBOARD : IDENTITY
  const { tried } = await sendMail(call.context, {
    to: email,
    subject: isVerified ? 'Your identity is verified' : 'Please send your identity documents again',
    text: {
      text: [
        'Hi,',
        ...(isVerified
          ? ['Your identity is verified. From now on we can pay out what you earn.']
          : ['We couldn’t verify your identity with what you sent:', kyc_notes ?? '', 'Please send it once more.']),
        'Your documents have been deleted.',
      ],
      button: { label, address: `${call.context.origin}/app/${page}` },
    },
  })
  return sentOrSaid(await tried)
}

/** So many mails leave at the same time. */
const AT_ONCE = 5

/**
 * The id is that of the message and serves to mark it; partner is the user's id, for which the
 * link that declines news is made out. They aren't interchangeable.
 */
interface Copy {
  id: string
  partner: string
  email: string
  body: string
}

/** Mails what was written to all partners to those who have it. Asked again, it goes on with whom it hasn't reached. */
async function broadcast(call: FunctionCall) {
  const sender = await ownerOnly(call)
  const { context, body } = call
  const subject = String(body.subject ?? '').trim()
  if (!subject) throw new Failure('The email needs a subject line.')
  // A copy that is marked as mailed is left out, which is what lets a repeated request go on where
  // the last one ended. The address in the profile goes before the one in the partner's row.
  const { rows: copies } = await context.database.query<Copy>(
    `select m.id, a.user_id as partner, coalesce(p.email, a.email) as email, m.body
     from affiliate_messages m join affiliate_profiles a on a.user_id = m.affiliate_user_id join private.profiles p on p.id = a.user_id
     where m.broadcast = $1 and m.mailed_at is null and a.is_active and a.takes_news and coalesce(p.email, a.email) is not null`,
    [body.broadcast],
  )
  const failed: { email: string }[] = []
  // Five loops share one array. Nothing is awaited between taking a copy and removing it, so no
  // two loops get the same one. Of 12 copies five start at once, and whichever loop is done first
  // takes the sixth.
  const work = Array.from({ length: AT_ONCE }, async () => {
    for (let copy = copies.pop(); copy; copy = copies.pop()) {
      if (!(await mailCopy(context, copy, subject, sender))) failed.push({ email: copy.email })
    }
  })
  await Promise.all(work)
  // Counts the marks of earlier requests too: after 8 mails the first time and 2 now, the answer
  // is 10.
  const { rows } = await context.database.query<{ sent: number }>(
    'select count(*)::int as sent from affiliate_messages where broadcast = $1 and mailed_at is not null',
    [body.broadcast],
  )
  return { ok: failed.length === 0, sent: rows[0]!.sent, failed }
}

/** Whoever marks the copy sends it, so that two presses at once make one mail. One that was refused may be tried again. */
async function mailCopy(context: Context, { id, partner, email, body }: Copy, subject: string, sender: string) {
  const { database } = context
  // The mark comes before the mail, and its condition lets one request alone change the row. The
  // other gets a count of 0 and answers true, so that the copy isn't listed as failed.
  const mark = 'update affiliate_messages set mailed_at = now() where id = $1 and mailed_at is null'
  if ((await database.query(mark, [id])).count === 0) return true
  // Blank lines in the body separate paragraphs; a single line break stays within its paragraph.
  const { tried } = await sendMail(context, {
    to: email,
    subject,
    sender,
    text: {
      text: body.split(/\n\s*\n/).map((part) => html`<p style="margin:0 0 16px">${stacked([part])}</p>`),
      button: { label: DASHBOARD.label, address: `${context.origin}/app/${DASHBOARD.page}` },
      note: html`Wrenfold writes this to all its partners. <a href="${linkFor(context, 'decline', partner)}">Stop sending me news</a>`,
    },
  })
  const outcome = await tried
  // With the outcome 'later' the mark stays and the copy isn't reported as failed.
  if (!(outcome instanceof NotSent) || outcome.outcome === 'later') return true
  // Only a refusal clears the mark. After another failure the copy is reported as failed but stays
  // marked, so the next request passes over it.
  if (outcome.outcome === 'refused')
    await database.query('update affiliate_messages set mailed_at = null where id = $1', [id])
  return false
}
