/*
 * Draws a panel that tells which keys of the outside services are set, and lets an operator
 * replace one or send a test text. The server reports yes or no for each key, never its value, and
 * show draws the whole panel from that answer. Clicks are caught on the panel and handed to turn,
 * save or sendTest. A save ends by running show again, so the pills come from the server and not
 * from what was typed.
 */
import { notifySms } from '../../business/messages'
import { busy } from '../../core/busy'
import { openDialog } from '../../core/dialog'
import { callFunction } from '../../core/functions'
import { draw, html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { $, say } from '../../core/page'
import { lazyView } from '../../core/views'
import { webAddress } from '../../core/web-address'

/**
 * What the panel draws for one service. With sends it also gets the button for a test text.
 */
interface Service {
  name: string
  powers: string
  /** Each secret by its key in the status, its name in the store, and what people call it. */
  secrets: [status: string, name: string, label: string][]
  note?: string
  sends?: boolean
}

/**
 * The first entry of each secret must match a key in the answer of integrations-status, or its
 * pill stays at "Not set". The second is the name that save sends to admin-set-secret.
 */
const SERVICES: Service[] = [
  {
    name: 'Payments — Stripe',
    powers: 'Card payments of the businesses through their connected accounts, and the payouts to them',
    secrets: [
      ['stripe_secret', 'STRIPE_SECRET_KEY', 'Secret key'],
      ['stripe_webhook', 'STRIPE_WEBHOOK_SECRET', 'Webhook signing secret'],
      ['stripe_subscriptions', 'STRIPE_SUBSCRIPTIONS_SECRET', 'Subscriptions signing secret'],
      ['stripe_connect', 'STRIPE_CONNECT_CLIENT_ID', 'Connect client ID'],
    ],
  },
  {
    name: 'SMS — Twilio',
    powers: 'Consent-gated texts (shift alerts, reminders, crew-on-the-way)',
    secrets: [
      ['twilio_sid', 'TWILIO_ACCOUNT_SID', 'Account SID'],
      ['twilio_token', 'TWILIO_AUTH_TOKEN', 'Auth token'],
      ['twilio_from', 'TWILIO_FROM', 'From number / Messaging Service SID'],
    ],
    note: 'Master on/off is the “Enable SMS” switch in System engine configuration above.',
    sends: true,
  },
  {
    name: 'Email — Resend',
    powers: 'Invoices, estimates, receipts & reminders sent by email',
    secrets: [
      ['resend', 'RESEND_API_KEY', 'API key'],
      ['email_from', 'EMAIL_FROM', 'From address'],
    ],
  },
  {
    name: 'AI — Gemini',
    powers: 'AI drafting (scope, change orders, item descriptions)',
    secrets: [['gemini', 'GEMINI_API_KEY', 'API key']],
  },
  {
    name: 'Web Push',
    powers: 'Push notifications to installed PWAs',
    secrets: [
      ['vapid_private', 'VAPID_PRIVATE_KEY', 'VAPID private key'],
      ['push_secret', 'PUSH_SECRET', 'Push shared secret'],
    ],
  },
  {
    name: 'Automation — Cron',
    powers: 'Scheduled jobs (daily SLA digest, etc.)',
    secrets: [['cron_secret', 'CRON_SECRET', 'Cron shared secret']],
  },
]

/** Which services outside have their keys, and the way to set one without ever seeing another. */
export function startIntegrations(): void {
  const panel = $('integrations-panel')
  // One listener on the panel outlives each redraw, while the buttons in it are replaced. The test
  // button stands outside the list and has no row, so it is dealt with before the row is asked
  // for. Of the other buttons, "edit" opens and "cancel" closes.
  panel?.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest<HTMLElement>('[data-act]')
    const row = button?.closest<HTMLElement>('li')
    if (button?.dataset.act === 'test') void busy(button, () => sendTest(button.dataset.connected === 'true'))
    else if (button && row && button.dataset.act === 'save') void busy(button, () => save(row))
    else if (button && row) turn(row, button.dataset.act === 'edit')
  })
  lazyView('integrations-panel', show)
}

async function show(): Promise<void> {
  const panel = $('integrations-panel')
  draw(panel, html`<p class="note">Checking integrations…</p>`)
  const { answer, failure } = await callFunction('integrations-status', {})
  // A call that failed and an answer that isn't ok end alike, with the reason if there is one.
  if (!answer?.ok) {
    // The full stop at the end of a reason is cut off below, since the sentence brings its own.
    const reason = failure ?? answer?.error
    return draw(
      panel,
      html`<p class="msg err">Couldn’t load integration status${reason && ` — ${reason.replace(/\.$/, '')}`}.</p>
      <p class="note">This panel needs the integrations-status function deployed, and only super-admins can read it.</p>`,
    )
  }
  const set = answer.integrations ?? {}
  draw(
    panel,
    html`${SERVICES.map((service) => group(service, set))}
    <p class="note">Saving writes the value straight into the backend's encrypted secret store. It is never shown here again.${elsewhere()}</p>`,
  )
}

/** A hosted service has a page of its own for them. */
function elsewhere(): Markup {
  // Without a usable address the note ends after its second sentence.
  const address = webAddress(window.WRENFOLD_CONFIG?.SECRETS_URL)
  return html`${
    address &&
    html` It needs the one-time <code>SB_MGMT_TOKEN</code> secret, and says so until that is set:
    <a href="${address}" target="_blank" rel="noopener">Supabase → Edge Functions → Secrets ↗</a>`
  }`
}

/**
 * A key that the status leaves out counts as not set.
 */
function group({ name, powers, secrets, note, sends }: Service, set: Record<string, boolean>): Markup {
  // One missing key makes the whole service incomplete: with twilio_sid and twilio_token set but
  // not twilio_from, the pill says "Incomplete" and the test button carries
  // data-connected="false".
  const isReady = secrets.every(([status]) => set[status])
  return html`<section class="service">
    <h3>${name} <span class="pill ${isReady ? 'paid' : 'unpaid'}">${isReady ? 'Ready' : 'Incomplete'}</span></h3>
    <p class="note">${powers}</p>
    <ul class="rows">${secrets.map(
      ([status, secret, label]) => html`<li data-secret="${secret}">
      <p>${label} <small class="muted">(secret)</small> <span class="pill ${set[status] ? 'paid' : 'overdue'}">${set[status] ? html`Configured<span class="pic"> ✓</span>` : 'Not set'}</span></p>
      <div class="acts"><button type="button" class="mini" data-act="edit" aria-label="${set[status] ? 'Update' : 'Set'} ${label}">${set[status] ? 'Update' : 'Set'}</button></div>
      <div class="adding" hidden>
        <div class="field"><input type="password" placeholder="Paste new value" aria-label="${label}" autocomplete="new-password"></div>
        <button type="button" class="btn" data-act="save">Save</button> <button type="button" class="btn quiet" data-act="cancel">Cancel</button>
        <p class="msg" role="status"></p>
      </div></li>`,
    )}</ul>
    ${note && html`<p class="note">${note}</p>`}
    ${sends && html`<div class="acts"><button type="button" class="btn quiet" data-act="test" data-connected="${isReady}">${pictured('📱 Send test SMS')}</button></div><p class="msg" id="sms-test-msg" role="status"></p>`}
  </section>`
}

/** Opens or closes the field for a new value. */
function turn(row: HTMLElement, open: boolean): void {
  // The row's own field is looked up from the row, so several rows can be open at once.
  const edit = row.querySelector<HTMLElement>('.adding')!
  const input = row.querySelector('input')!
  // "Update" toggles: on a closed row hidden goes from true to false, and a second click hides it
  // again. "Cancel" passes open as false, which hides it whatever it was.
  edit.hidden = !open || !edit.hidden
  // Emptied on opening and on closing, so that a pasted secret doesn't linger in a hidden field.
  input.value = ''
  say(row.querySelector('.msg'))
  // A hidden field can't take the focus, so this comes after it is shown.
  if (!edit.hidden) input.focus()
}

/**
 * Sends one new value under the name that its row carries. After a failure the field keeps what
 * was typed for another try; after a success it is emptied.
 */
async function save(row: HTMLElement): Promise<void> {
  const line = row.querySelector('.msg')
  const input = row.querySelector('input')!
  // Blanks alone count as nothing, and the stored secret is left as it is.
  if (!input.value.trim()) return say(line, 'Enter a value.', 'err')
  say(line, 'Saving…')
  const { answer, failure } = await callFunction('admin-set-secret', { name: row.dataset.secret, value: input.value })
  if (failure) return say(line, `Save failed: ${failure}`, 'err')
  if (!answer?.ok) return say(line, answer?.error || answer?.detail || 'Save failed.', 'err')
  input.value = ''
  say(line, 'Saved ✓ — refreshing…', 'ok')
  // The pause leaves the confirmation readable before show replaces it together with the row.
  window.setTimeout(show, 700)
}

/**
 * isConnected is what the panel knew when it was last drawn, read from the button and not asked
 * anew.
 */
async function sendTest(isConnected: boolean): Promise<void> {
  const entered = await openDialog({
    title: '📱 Send test SMS',
    note: 'Sends one real text through Twilio to confirm SMS works end-to-end. Standard message rates apply.',
    okText: 'Send test',
    fields: [
      {
        name: 'number',
        label: 'Send to your mobile (with country code, e.g. +16045551234)',
        placeholder: '+1',
        required: true,
      },
    ],
    // False lets the number pass, a text is shown as the objection. After an optional plus it
    // takes at least seven digits, blanks, brackets, dots or hyphens: "+16045551234" passes,
    // "555-12" with its six characters doesn't.
    validate: ({ number }) =>
      !/^\+?[\d()\-. ]{7,}$/.test(number.trim()) && 'Enter a valid phone number with country code.',
  })
  if (!entered) return
  say('sms-test-msg', 'Sending…')
  const text = 'Wrenfold test ✓ your SMS is working. Reply STOP to opt out.'
  const { ok, id, error, reason, code } = await notifySms(entered.number.trim(), text)
  // Without a provider it stays in the outbox; one that the provider didn't take yet is no proof either.
  const fault = ok
    ? (reason ?? (!isConnected && 'Twilio isn’t connected. Set its keys first'))
    : (error ?? 'unknown error')
  // An ok answer still counts as failed if it brings a reason or if Twilio wasn't connected. Fault
  // is false when it is ok, without a reason and connected.
  if (fault) return say('sms-test-msg', `Failed: ${fault}${code ? ` (Twilio code ${code})` : ''}`, 'err')
  const sent = `Sent ✓ (Twilio id ${id ?? '?'}). Check your phone. If nothing arrives, your toll-free verification is likely still pending — carriers filter unverified toll-free traffic.`
  say('sms-test-msg', sent, 'ok')
}
