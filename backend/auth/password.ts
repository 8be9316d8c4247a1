import { randomUUID } from 'node:crypto'
import { setTimeout as pause } from 'node:timers/promises'
import type { Context, Place } from '../context'
import { json } from '../http'
import { type Limit, ofPlace, refund, spendFirst } from '../limits'
import { type AuthCall, AuthFailure } from './call'
import { invitationLink, isProven } from './invitations'
import { addressOf, issueToken, type Purpose } from './links'
import { mailConfirmation, mailKnownAccount, mailPasswordReset } from './mails'
import { checkPassword, hashPassword } from './passwords'
import { returnAddress } from './return-address'
import { openSession, type Session } from './sessions'
import { createUser, describeUser, readEmail, readNewPassword, readUserData, userByEmail } from './users'
import { useLink } from './verify'

const LONGEST_ADDRESS = 254
/** Milliseconds, more than it takes to write a mail. */
const ANSWER_TIME = 200

/** Signing up is answered alike whether the address has an account or not: only a mail to it tells. */
export async function signUp(call: AuthCall): Promise<Response> {
  const { body, query, context } = call
  const email = readEmail(body.email)
  const password = readNewPassword(body.password)
  const { proof, ...data } = readUserData(body.data)
  limitMails(call, 'signup', email)
  const encrypted_password = await hashPassword(password)
  // Whoever says this may not be the address's owner, who must not end up in a business by it.
  const unproven = { ...data, invitation: undefined }
  const user =
    (await userByEmail(context.database, email)) ?? (await createUser(context.database, { email, data: unproven }))
  // A known account gets an entry as well: whoever signs in next with this password learns nothing from the answer.
  const token = await issueToken(context, {
    purpose: 'signup',
    user_id: user.id,
    encrypted_password,
    user_data: data,
    code_challenge: readChallenge(body),
  })
  if (user.email_confirmed_at) {
    await mailKnownAccount(context, email, await invitationLink(context, data.invitation, email))
  } else if (await isProven(context, data.invitation, proof, email)) await useLink(context, token)
  else {
    const returnTo = returnAddress(context, query.get('redirect_to'))
    await mailConfirmation(context, email, addressOf(context, token, 'signup', returnTo))
  }
  return json(describeSignUp(email, data))
}

export async function signInWithPassword({ body, sender, context }: AuthCall): Promise<Session> {
  const email = typeof body.email === 'string' ? body.email.trim().toLowerCase().slice(0, LONGEST_ADDRESS) : ''
  const password = typeof body.password === 'string' ? body.password : ''
  const limits = guess(context, sender, email)
  if (!limits) throw tooManyRequests()
  const user = await userByEmail(context.database, email)
  const right = await checkPassword(password, user?.encrypted_password ?? null)
  if (user && right && user.email_confirmed_at) {
    refund(context, limits)
    return openSession(context, user.id, 'password')
  }
  const waiting = await context.database.query<{ encrypted_password: string }>(
    `select encrypted_password from auth.links where user_id = $1 and purpose = 'signup' and expires_at > now()
     order by created_at desc limit 1`,
    [user?.id ?? null],
  )
  if (await checkPassword(password, waiting.rows[0]?.encrypted_password ?? null)) {
    throw new AuthFailure(400, 'email_not_confirmed', 'Email not confirmed')
  }
  throw new AuthFailure(400, 'invalid_credentials', 'Invalid login credentials')
}

/** Asks for a reset mail; whether there is such an account isn't said, nor told by the time that the answer takes. */
export async function recover(call: AuthCall): Promise<Response> {
  const email = readEmail(call.body.email)
  limitMails(call, 'recovery', email)
  await Promise.all([sendReset(call, email), pause(ANSWER_TIME)])
  return json({})
}

async function sendReset({ body, query, context }: AuthCall, email: string): Promise<void> {
  const user = await userByEmail(context.database, email)
  if (user) {
    const token = await issueToken(context, {
      purpose: 'recovery',
      user_id: user.id,
      code_challenge: readChallenge(body),
    })
    const returnTo = returnAddress(context, query.get('redirect_to'))
    await mailPasswordReset(context, email, addressOf(context, token, 'recovery', returnTo))
  }
}

/** The mail that confirms a sign-up once more, for whoever lost the first. Nor is it said here whether there is such an account. */
export async function confirmAgain(call: AuthCall): Promise<Response> {
  const email = readEmail(call.body.email)
  if (call.body.type !== 'signup') throw new AuthFailure(400, 'validation_failed', 'Only sign-ups are confirmed again')
  limitMails(call, 'signup', email)
  await Promise.all([sendConfirmation(call, email), pause(ANSWER_TIME)])
  return json({})
}

async function sendConfirmation({ query, context }: AuthCall, email: string): Promise<void> {
  const user = await userByEmail(context.database, email)
  if (!user || user.email_confirmed_at) return
  // It may have been somebody else who signed up, so the link leads to a new password.
  const token = await issueToken(context, { purpose: 'signup', user_id: user.id })
  const returnTo = returnAddress(context, query.get('redirect_to'), '/app/reset.html')
  await mailConfirmation(context, email, addressOf(context, token, 'signup', returnTo))
}

/** A known account shows the same as a new one. The id stands for nobody: a real one would tell them apart. */
function describeSignUp(email: string, data: Record<string, unknown>) {
  const now = new Date()
  const shown = describeUser({
    id: randomUUID(),
    email,
    encrypted_password: null,
    email_confirmed_at: null,
    raw_app_meta_data: { provider: 'email', providers: ['email'] },
    raw_user_meta_data: data,
    created_at: now,
    updated_at: now,
  })
  return { ...shown, confirmation_sent_at: now }
}

/** The challenge that only the asking device can answer, when the client exchanges codes. */
export function readChallenge(body: Record<string, unknown>): string | null {
  if (typeof body.code_challenge !== 'string' || !body.code_challenge) return null
  const method = String(body.code_challenge_method ?? 'plain').toLowerCase()
  return `${method} ${body.code_challenge}`
}

/**
 * Mails to one address come at human pace, and one caller cannot write to the whole world. Somebody who keeps asking for
 * a foreign address doesn't keep its owner from getting a mail.
 */
export function limitMails({ context, sender }: AuthCall, purpose: Purpose, email: string): void {
  const all = ofPlace(sender, 'mails', { most: 60, seconds: 3600 })
  const { wait } = spendFirst(context, [
    [{ key: `mail ${purpose} ${email}`, most: 3, seconds: 300 }, all],
    [{ key: `mail ${purpose} ${email} of ${sender.address}`, most: 1, seconds: 300 }, all],
  ])
  if (wait === 0) return
  const message = `For security purposes, you can only request this after ${wait} seconds.`
  throw new AuthFailure(429, 'over_email_send_rate_limit', message)
}

/**
 * Counts a sign-in as a guess until it turns out right; answers what it was counted by, or nothing when there were too
 * many. Limits hold for one place, so that nobody can lock a person out from elsewhere. Where many places guess at one
 * address together, each of them has only a few tries left, which are enough for the person themselves. Where everybody
 * may come from one place, one who guesses at many addresses would keep all others out: there each address counts alone.
 */
export function guess(context: Context, { address: sender, isCrowd }: Place, email: string): Limit[] | null {
  const here = [{ key: `guesses of ${sender} for ${email}`, most: 10, seconds: 300 }]
  if (!isCrowd) here.push({ key: `guesses of ${sender}`, most: 50, seconds: 300 })
  const together = [...here, { key: `guesses for ${email}`, most: 300, seconds: 3600 }]
  const spare = [...here, { key: `spare guesses of ${sender} for ${email}`, most: 3, seconds: 3600 }]
  return spendFirst(context, [together, spare]).spent
}

export function tooManyRequests(): AuthFailure {
  return new AuthFailure(429, 'over_request_rate_limit', 'Too many attempts. Wait a few minutes, then try again.')
}
