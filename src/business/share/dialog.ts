import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { copyText } from '../../core/copy'
import { callFunction } from '../../core/functions'
import { html } from '../../core/html'
import { showModal } from '../../core/modal'
import { $, say } from '../../core/page'
import { toast } from '../../core/toast'
import { logAudit } from '../audit'
import { forReader, myAlias } from '../messages'
import { businessName } from '../people/names'
import { settingsOf } from '../settings'

export interface Share {
  /** "Invoice INV-000471" */
  label: string
  link: string
  token: string
  /** The business it belongs to. */
  owner?: string | null
  /** The document, for its activity. */
  type?: string
  id?: string | null
  email?: string | null
  /** Offers to take the card payment on this device. */
  pay?: boolean
}

/** Shows a link in the share dialog. False on a page without it. */
export function showShareDialog(share: Share): boolean {
  const modal = $<HTMLDialogElement>('share-modal')
  if (!modal) return false
  put('share-doc-label', share.label)
  $<HTMLInputElement>('share-link')!.value = share.link
  $<HTMLInputElement>('share-email')!.value = share.email ?? ''
  modal.dataset.shared = share.label
  modal.dataset.token = share.token
  modal.dataset.owner = share.owner ?? ''
  modal.dataset.type = share.type ?? ''
  modal.dataset.record = share.id ?? ''
  $('share-charge')!.hidden = !share.pay
  $('share-send')?.classList.toggle('quiet', Boolean(share.pay))
  put(
    'share-note',
    share.pay
      ? 'Hand the phone to your customer to pay by card now — or send them the secure link below.'
      : 'Anyone with this link can view this document — no login needed.',
  )
  say('share-msg')
  showModal(modal)
  return true
}

/** Wires the dialog's buttons, once a page. */
export function setupShareModal(): void {
  const modal = $('share-modal')
  if (!modal || modal.dataset.wired) return
  modal.dataset.wired = '1'
  const actions: Record<string, () => unknown> = {
    'share-charge': () => window.location.assign(link()),
    'share-copy': copy,
    'share-text': text,
    'share-mailto': openMail,
    'share-send': () => busy($('share-send'), send),
  }
  for (const [id, action] of Object.entries(actions)) $(id)?.addEventListener('click', action)
}

/** Whoever takes the link along gives it to the customer, who answers the estimate or owes the invoice from then on. */
async function noteGiven(): Promise<void> {
  const { token } = $('share-modal')!.dataset
  if (!token) return
  const sent_at = new Date().toISOString()
  await Promise.all([
    supa.from('estimates').update({ sent_at }).eq('share_token', token).eq('status', 'draft'),
    supa.from('invoices').update({ sent_at, status: 'unpaid' }).eq('share_token', token).eq('status', 'draft'),
  ])
  window.__reloadInvoices?.()
}

async function copy(): Promise<void> {
  void noteGiven()
  if (await copyText(link())) return say('share-msg', 'Link copied ✓', 'ok')
  $<HTMLInputElement>('share-link')!.select()
  say('share-msg', 'Press Ctrl+C to copy.')
}

/** Hands the link to the device's own messages. "?&" is the form that phones of both kinds read. */
async function text(): Promise<void> {
  void noteGiven()
  const address = link()
  const [about] = await forReader(email(), [`Your ${label()}:`])
  window.location.assign(`sms:?&body=${encodeURIComponent(`${about}\n${address}`)}`)
}

async function openMail(): Promise<void> {
  void noteGiven()
  if (email()) keepRecipient().then(reloadShares)
  const [to, address] = [email(), link()]
  const texts = [`Your ${label()}`, 'Hi,', 'You can view your document here:', 'Thank you.']
  const [subject, greeting, where, end] = await forReader(to, texts)
  const body = `${greeting}\n\n${where}\n${address}\n\n${end}`
  const letter = `mailto:${encodeURIComponent(to)}?subject=${encodeURIComponent(subject!)}&body=${encodeURIComponent(body)}`
  // Some browsers open no window once an answer had to be waited for.
  if (!window.open(letter, '_blank')) window.location.assign(letter)
}

async function send(): Promise<void> {
  const to = email()
  if (!to) {
    say('share-msg', "Enter the recipient's email above first.", 'err')
    $('share-email')?.focus()
    return
  }
  // On a slow connection the dialog may show another customer's document before this one is on its way.
  const modal = $<HTMLDialogElement>('share-modal')!
  const { token, owner, type, record } = modal.dataset
  const shared = { label: label(), link: link() }
  const tell = (words: string, kind: 'ok' | 'err') =>
    modal.open && modal.dataset.token === token ? say('share-msg', words, kind) : toast(`${shared.label}: ${words}`)
  say('share-msg', 'Sending…')
  try {
    await keepRecipient()
    const [replyTo, from] = await Promise.all([myAlias(), nameOfSender(owner)])
    const [subject, letter] = await forReader(to, [`${shared.label} from ${from}`, message(from, shared).text])
    const { answer, failure } = await callFunction('send-email', {
      to,
      subject,
      html: letter,
      ...(replyTo && { replyTo }),
    })
    if (answer?.ok !== true) throw new Error(failure || answer?.error || 'check email setup in Settings')
    tell(
      answer.waiting ? `The email to ${to} leaves as soon as the mail service takes it.` : `Email sent to ${to} ✓`,
      'ok',
    )
    if (record) void logAudit(type!, 'sent', record, shared.label)
    await stampSent(token)
    reloadShares()
    window.__reloadInvoices?.()
  } catch (error) {
    tell(`Send failed: ${(error as Error).message}`, 'err')
  }
}

function message(from: string, shared: Pick<Share, 'label' | 'link'>) {
  return html`<p>Hi,</p>
<p>${from} has shared your <b>${shared.label}</b> with you. View it any time here:</p>
<p><a href="${shared.link}">View online</a></p>
<p>Thank you.</p>`
}

async function nameOfSender(business = ''): Promise<string> {
  const owner = business || window.__shareOwner
  return (owner && (settingsOf(owner).business_name || (await businessName(owner)))) || 'Wrenfold'
}

/** Notes the address on the share records of this link; the link works without it. */
async function keepRecipient(): Promise<void> {
  const { token } = $('share-modal')!.dataset
  if (token) await supa.from('document_shares').update({ recipient_email: email() }).eq('share_token', token)
}

async function stampSent(token?: string): Promise<void> {
  if (!token) return
  const sent_at = new Date().toISOString()
  await Promise.all([
    supa.from('invoices').update({ sent_at }).eq('share_token', token),
    supa.from('estimates').update({ sent_at }).eq('share_token', token),
  ])
  // What the customer has is no draft any more.
  await supa.from('invoices').update({ status: 'unpaid' }).eq('share_token', token).eq('status', 'draft')
}

export function reloadShares(): void {
  window.__reloadShares?.()
}

const link = () => $<HTMLInputElement>('share-link')!.value
/** As it was given: what the dialog shows of it, and any `data-label`, stands there in the language of the office. */
const label = () => $('share-modal')!.dataset.shared!
const email = () => $<HTMLInputElement>('share-email')!.value.trim()

function put(id: string, words: string): void {
  $(id)!.textContent = words
}
