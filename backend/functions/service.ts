/*
 * Takes a request whose path names a function, finds that function in a table, reads the body
 * within a size limit and turns the outcome into a response. The body travels on twice: as parsed
 * fields for most functions, and as the raw text for those that need it unchanged. Functions
 * refuse by throwing a `Failure`, which becomes an ordinary answer with `ok: false`, as do
 * refusals by the database and unforeseen errors.
 */
import type { Service } from '../context'
import { inLine, json, parseJson, readBody } from '../http'
import { adminSetSecret } from './admin-set-secret'
import { agencyEmail } from './agency-email'
import { aiAssist, aiPolish, inventoryAi } from './ai-assist'
import { confirmCheckout } from './confirm-checkout'
import { createCheckout } from './create-checkout'
import { estimatePhotos } from './estimate-photos'
import { Failure, type ServerFunction } from './function'
import { integrationsStatus } from './integrations-status'
import { sendInvitation } from './invitation-mail'
import { inviteAdmin } from './invite-admin'
import { invoiceFiles } from './invoice-files'
import { ownerAddBusiness } from './owner-add-business'
import { partnerEmail } from './partner-email'
import { partnerLink } from './partner-link'
import { sendEmail } from './send-email'
import { sendSms } from './send-sms'
import { spawnClient } from './spawn-client'
import { stripeConnect } from './stripe-connect'
import { stripeWebhook } from './stripe-webhook'
import { subscriptionEvents } from './subscription-events'
import { textReports } from './text-reports'

const FUNCTIONS: Record<string, ServerFunction> = {
  'admin-set-secret': adminSetSecret,
  'agency-email': agencyEmail,
  'ai-assist': aiAssist,
  'ai-polish': aiPolish,
  'confirm-checkout': confirmCheckout,
  'create-checkout': createCheckout,
  'estimate-photos': estimatePhotos,
  'integrations-status': integrationsStatus,
  'inventory-ai': inventoryAi,
  'invite-admin': inviteAdmin,
  'invoice-files': invoiceFiles,
  'owner-add-business': ownerAddBusiness,
  'partner-email': partnerEmail,
  'partner-link': partnerLink,
  'send-email': sendEmail,
  'send-invitation': sendInvitation,
  'send-sms': sendSms,
  'spawn-client': spawnClient,
  'stripe-connect': stripeConnect,
  'stripe-webhook': stripeWebhook,
  'subscription-events': subscriptionEvents,
  'text-reports': textReports,
}

/** Photos travel in the call. Who isn't signed in sends the token of a link, or a service its report. */
const LARGEST = 10 * 1024 * 1024
/**
 * Applies to the role `anon`, so a webhook's report has to fit into these 262,144 bytes too.
 */
const LARGEST_FROM_STRANGERS = 256 * 1024

/** Calls a server-side function by its name. Pages read a failure from the answer, so it is no failed request. */
export const functions: Service = async (request, { path, url, caller, sender, context }) => {
  const name = path.slice(1)
  // Asking for own keys keeps inherited names such as `constructor` from passing as functions.
  const run = Object.hasOwn(FUNCTIONS, name) && FUNCTIONS[name]
  if (!run) return json({ code: 'NOT_FOUND', message: 'Requested function was not found' }, 404)
  // Stands outside the `try`, so a body over the limit keeps its own HTTP status and isn't turned
  // into an `ok: false` answer.
  const text = (await readBody(request, caller.role === 'anon' ? LARGEST_FROM_STRANGERS : LARGEST)).toString('utf8')
  try {
    const body = await inLine(text, readFields)
    // `text` goes along as it came because a webhook's signature is checked against exactly that
    // text.
    const answer = await run({ caller, body, text, url, sender, context })
    // A function that needs a status or headers of its own, such as a redirect, returns a whole
    // `Response`; anything else is sent as JSON.
    return answer instanceof Response ? answer : json(answer)
  } catch (error) {
    // `more` carries fields that the page acts on, such as `skipped` or `ask`.
    if (error instanceof Failure) return json({ ok: false, error: error.message, ...error.more })
    // P0001 is what `raise exception` gives in PostgreSQL unless told otherwise, and 42501 means a
    // missing privilege. Other errors are logged, and the caller sees a general sentence.
    const { code, message } = error as Error & { code?: string }
    // What a procedure refuses, it says in words for people.
    if (code === 'P0001' || code === '42501') return json({ ok: false, error: message })
    console.error(error)
    return json({ ok: false, error: 'Something went wrong on our side. Please try again.' })
  }
}

/**
 * Always gives an object, so functions may read `body.name` without asking first; each field is
 * still `unknown` and needs its own check.
 */
function readFields(text: string): Record<string, unknown> {
  let fields: unknown = {}
  try {
    if (text.trim()) fields = parseJson(text)
  } catch {
    // A body of another kind is for the function to read.
  }
  // The database cannot keep a zero character.
  if (text.includes('\\u0000')) throw new Failure('The text holds a character that can’t be sent.')
  // A list, a number or `null` is valid JSON but has no named fields, so it counts as empty.
  return fields && typeof fields === 'object' && !Array.isArray(fields) ? (fields as Record<string, unknown>) : {}
}
