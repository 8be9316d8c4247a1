/*
 * Handles signed form posts from Twilio about texts. A failed delivery goes to `failedLater` under
 * its message id, with a reason in plain words; a post without a status counts as somebody's
 * answer, which may stop or resume texts to that number. Other statuses are only acknowledged.
 */
import { NotSent } from '../providers/carrier'
import { failedLater } from '../providers/delivery'
import { readSecrets } from '../providers/secrets'
import { isFromTwilio, REPORTS } from '../providers/texts'
import { reports } from './function'

/**
 * Anchored at both ends, so " Stop " counts but "please stop" doesn't.
 */
const STOP = /^\s*(stop|stopall|unsubscribe|cancel|end|quit|revoke|optout|arr[eê]t)\s*$/i
const START = /^\s*(start|yes|unstop)\s*$/i

/** The text service tells what became of a text, or passes on what somebody answered. */
export const textReports = reports(async ({ text, url, caller, context }) => {
  const { TWILIO_AUTH_TOKEN: token } = await readSecrets(context)
  const fields = new URLSearchParams(text)
  const signature = caller.headers?.['x-twilio-signature'] ?? ''
  // Twilio signs the full address with the fields, so the address is put together from our public
  // origin; a different origin there would turn every report away.
  if (!token || !isFromTwilio(context.origin + REPORTS + url.search, fields, signature, token)) {
    return new Response('This report isn’t signed by the text service.', { status: 403 })
  }
  const { MessageSid = '', MessageStatus, ErrorCode, From = '', Body = '', OptOutType } = Object.fromEntries(fields)
  if (MessageStatus === 'undelivered' || MessageStatus === 'failed') {
    await failedLater(context, MessageSid, new NotSent('refused', whyNot(ErrorCode), ErrorCode))
  } else if (!MessageStatus) {
    // Twilio's own verdict goes before the words of the text.
    const said = OptOutType ?? Body
    if (STOP.test(said)) await context.database.query('select wf.stop_texts($1, true)', [From])
    else if (START.test(said)) await context.database.query('select wf.stop_texts($1, false)', [From])
  }
  return new Response('<Response/>', { headers: { 'content-type': 'text/xml' } })
})

const REASONS: Record<string, string> = {
  30003: 'The phone is switched off or out of reach',
  30004: 'The number takes no texts from us',
  30005: 'There is no such number',
  30006: 'This is a landline, which gets no texts',
  30007: 'The carrier took it for advertising',
}

function whyNot(code = ''): string {
  // `hasOwn` keeps inherited names such as "constructor" from passing as codes. 30005 gives its
  // sentence, an unlisted 30008 is named in the general one, and none at all shows "?".
  return (Object.hasOwn(REASONS, code) && REASONS[code]) || `The carrier didn’t deliver it (Twilio code ${code || '?'})`
}
