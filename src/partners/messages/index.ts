/*
 * Runs a partner's message thread: it loads the newest messages, sends new ones and follows what
 * is added. `affMountMessages` sets `partner` before the first `load`, which filters by it.
 * Sending, a reported insert and a subscription that comes up all lead back to `load`, which draws
 * the whole thread anew, so `latest` decides which of several overlapping loads may draw.
 */
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { explain } from '../../core/failure'
import { fmtDate, fmtTime } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { publish } from '../../core/namespace'
import { $, say } from '../../core/page'
import { personOnDevice } from '../../core/person'
import { saveNew } from '../../core/save-new'
import type { Database } from '../../core/tables'

declare module '../../core/namespace' {
  interface Namespace {
    affMountMessages?: typeof affMountMessages
  }
}

type Message = Database['public']['Tables']['affiliate_messages']['Row']

const SHOWN = 200

let partner = ''
let latest = 0

/** The partner's thread with the people who run the platform. It follows by itself what they write. */
export async function affMountMessages(): Promise<void> {
  const mount = $('affmsg-mount')!
  const me = personOnDevice()?.id
  // A mount that is visible has been started already. Going on would add the listeners and the
  // channel a second time.
  if (!me || !mount.hidden) return
  partner = me
  mount.hidden = false
  const form = $<HTMLFormElement>('affmsg-form')!
  form.addEventListener('submit', (event) => {
    event.preventDefault()
    void busy($('affmsg-send'), send)
  })
  $('affmsg-input')!.addEventListener('keydown', (event) => {
    // Shift and Enter make a new line, and an Enter that confirms a word in an input method
    // doesn't send.
    if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return
    event.preventDefault()
    form.requestSubmit()
  })
  await load()
  // Who was led here by the notice finds it below the settings.
  if (window.location.hash === '#affmsg') $('affmsg')!.scrollIntoView()
  const heard = { schema: 'public', table: 'affiliate_messages', filter: `affiliate_user_id=eq.${me}` } as const
  supa
    .channel(`affmsg-${me}`)
    .on('postgres_changes', { event: 'INSERT', ...heard }, load)
    // Something may have been written before it listened, or while the line was down.
    .subscribe((status) => void (status === 'SUBSCRIBED' && load()))
}

async function load(): Promise<void> {
  const turn = ++latest
  const { data, error } = await supa
    .from('affiliate_messages')
    .select('*')
    .eq('affiliate_user_id', partner)
    .order('created_at', { ascending: false })
    .limit(SHOWN)
  // If load 1 answers after load 2 has begun, 1 is no longer `latest` and its older messages are
  // dropped.
  if (turn !== latest) return
  const list = $('affmsg-list')!
  if (error) return offerAgain(list, error.message)
  const none = html`<p class="muted">No messages yet — ask us anything here and we'll reply as soon as we can.</p>`
  // The query sorts newest first so that the limit cuts off the oldest; reversing puts them in
  // reading order, with the newest at the bottom, where the list is then scrolled.
  draw(list, data.length ? html`<ol class="thread">${data.reverse().map(bubble)}</ol>` : none)
  list.scrollTop = list.scrollHeight
  // Comes after the drawing, so a failed or overtaken load doesn't mark anything as read.
  await supa.rpc('affiliate_mark_messages_read')
}

function offerAgain(list: HTMLElement, message: string): void {
  const again = html`<button type="button" class="mini">Try again</button>`
  draw(list, html`<p class="msg err">Couldn't load messages: ${explain(message)} ${again}</p>`)
  const button = list.querySelector('button')!
  button.addEventListener('click', () => busy(button, load))
}

function bubble({ sender, body, created_at }: Message): Markup {
  const isOwn = sender === 'affiliate'
  return html`<li class="${isOwn && 'mine'}"><p data-no-tr>${body}</p><small>${isOwn ? 'You' : 'Wrenfold support'} · ${fmtDate(created_at)} ${fmtTime(created_at)}</small></li>`
}

async function send(): Promise<void> {
  const input = $<HTMLTextAreaElement>('affmsg-input')!
  const typed = input.value
  const body = typed.trim()
  if (!body) return
  const message = { affiliate_user_id: partner, sender: 'affiliate', body }
  const { error } = await saveNew('affiliate_messages', { id: uuid(), ...message })
  if (error) return say('affmsg-msg', `Couldn't send: ${explain(error.message)}`, 'err')
  say('affmsg-msg')
  // Clears the field only if it still holds what was sent, so words typed during the sending
  // aren't lost.
  if (input.value === typed) input.value = ''
  await load()
}

publish({ affMountMessages })
