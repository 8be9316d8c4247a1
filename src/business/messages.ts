import { APP_BASE, supa } from '../core/client'
import { writeFor } from '../core/format'
import { callFunction } from '../core/functions'
import { draw, html, type Markup } from '../core/html'
import { WF } from '../core/namespace'
import { $ } from '../core/page'
import { appSettings } from './platform-settings'

export interface SendResult {
  ok: boolean
  error?: string
  /** Texts: the provider's id of the message. */
  id?: string
  /** Texts: why none was attempted. */
  skipped?: string
  /** The provider didn't take it yet, for this reason; it is tried again. */
  reason?: string
  /** The provider's own code for what went wrong. */
  code?: string | number
}

let alias: Promise<string> | undefined

/** The account's private reply address, or an empty text. Asked once a page: whoever needs it meanwhile waits for it, too. */
export function myAlias(): Promise<string> {
  return (alias ??= askForAlias())
}

async function askForAlias(): Promise<string> {
  try {
    const { data } = await supa.rpc('my_alias').throwOnError()
    return data || ''
  } catch {
    // This mail goes without a reply address, the next one asks again.
    alias = undefined
    return ''
  }
}

/** What a letter says. One with amounts, hours or dates in it is written once its reader's language is known. */
export type Wording = string | Markup | (() => string | Markup)

/** Sends one e-mail. `message` goes out as it is: what people typed must be escaped in it. */
export async function notifyEmail(
  to: string | null | undefined,
  subject: Wording,
  message: Wording,
  replyTo?: string | null,
): Promise<SendResult> {
  if (!to || !supa) return { ok: false }
  const reply = replyTo || (await myAlias())
  const [said, letter] = await forReader(to, [subject, message])
  return send('send-email', { to, subject: said, html: letter, ...(reply && { replyTo: reply }) })
}

/** The same in the language of whoever gets it. A letter in English is better than none. */
export async function forReader(address: string, texts: Wording[]): Promise<string[]> {
  const { inLanguage } = WF
  const language = inLanguage ? await languageOf(address) : 'en'
  const written = writeFor(language, () => texts.map((text) => String(typeof text === 'function' ? text() : text)))
  return language === 'en' ? written : Promise.all(written.map((text) => inLanguage!(language, text)))
}

/**
 * The language that somebody reads their pages in; as long as nobody knows, the one in which the business was set up. A page that
 * works for several names the `business`.
 */
export async function languageOf(p_address: string, business?: string): Promise<string> {
  const asked = supa.rpc('language_of', { p_address })
  return (await (business ? asked.setHeader('x-wf-as', business) : asked)).data ?? 'en'
}

/** Sends one text message without asking for consent: for callers that have, or where none applies. */
export async function notifySms(to: string | null | undefined, body: Wording | null | undefined): Promise<SendResult> {
  if (!to || !body || !supa) return { ok: false, error: 'missing to/body' }
  const [said] = await forReader(to, [body])
  return send('send-sms', { to, body: said!.slice(0, 1000) })
}

/** Sends a text to somebody who agreed to receive them, while the platform sends any. */
export async function notifySmsConsent(
  who: { phone?: string | null; sms_consent?: boolean | null } | null | undefined,
  body: Wording | null | undefined,
): Promise<SendResult> {
  if (!who?.phone || who.sms_consent !== true) return { ok: false, skipped: 'no sms consent / no phone' }
  const { sms_enabled: enabled } = await appSettings()
  if (enabled !== true) return { ok: false, skipped: 'SMS disabled (super-admin setting off)' }
  return notifySms(who.phone, body)
}

/** Offers the private reply address under an e-mail field. */
export async function mountAliasFill(inputId: string): Promise<void> {
  const input = $<HTMLInputElement>(inputId)
  if (!input || input.dataset.aliasFill) return
  input.dataset.aliasFill = '1'
  const address = await myAlias()
  if (!address) return
  const line = document.createElement('div')
  line.className = 'alias-fill'
  draw(line, html`<button type="button" class="btn-pay"></button> <small class="muted"></small>`)
  const button = line.querySelector('button')!
  const note = line.querySelector('small')!
  const paint = () => {
    const used = input.value.trim().toLowerCase() === address.toLowerCase()
    button.disabled = used
    button.textContent = used ? '✓ Using your private Wrenfold address' : 'Use my private Wrenfold address'
    note.textContent = used
      ? '— customers see the alias; replies reach your inbox'
      : '— keep your real email private; replies still reach your inbox'
  }
  button.addEventListener('click', () => {
    input.value = address
    input.dispatchEvent(new Event('input', { bubbles: true }))
    paint()
  })
  paint()
  input.parentElement?.append(line)
}

/** Mails a stored invitation to whoever it is for. The server writes it: the link in it opens an account in their name. */
export function sendInviteEmail(invitation: string): Promise<SendResult> {
  return send('send-invitation', { invitation })
}

export function crewInvitation(id: string): string {
  return `${APP_BASE}/app/worker-login.html?invite=${id}`
}

export function officeInvitation(id: string): string {
  return `${APP_BASE}/app/?invite=${id}`
}

async function send(name: string, body: Record<string, unknown>): Promise<SendResult> {
  try {
    const { answer, failure } = await callFunction(name, body)
    if (failure) return { ok: false, error: failure }
    if (answer?.ok === false) return answer as SendResult
    const { id, reason, code } = answer ?? {}
    return { ok: true, ...(id && { id }), ...(reason && { reason, code }) }
  } catch (error) {
    return { ok: false, error: error instanceof Error ? error.message : String(error) }
  }
}
