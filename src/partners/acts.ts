/*
 * Carries out what partners do with a link or a referral: copying, sharing, texting, mailing and
 * noting the state of a win-back. Most results are told on the page for a moment and then
 * withdrawn, while the win-back is saved at the backend through `ask`.
 */
import { copyText } from '../core/copy'
import { explain } from '../core/failure'
import { $, say } from '../core/page'
import { pause } from '../core/pause'
import { ask } from './backend'

// What partners do with their links and referrals. Nobody needs it to see the first figures.

export async function copyLink(field: HTMLInputElement, button: HTMLElement): Promise<void> {
  // Selected before copying, so that if `copyText` fails the link is still marked and can be
  // copied by hand.
  field.select()
  if (!(await copyText(field.value))) return
  button.textContent = 'Copied ✓'
  await pause(1800)
  button.textContent = 'Copy'
}

const TITLE = 'Join my Wrenfold team'

export const invite = {
  // Whoever closes the device's own sheet has changed their mind.
  share: (text: string) => navigator.share({ title: TITLE, text }).catch(() => {}),
  // The text is encoded because a bare `&` or `#` in it would otherwise end the message early.
  text: (text: string) => window.location.assign(`sms:?&body=${encodeURIComponent(text)}`),
  mail: (text: string) =>
    window.location.assign(`mailto:?subject=${encodeURIComponent(TITLE)}&body=${encodeURIComponent(text)}`),
  async copy(text: string) {
    const said = (await copyText(text)) ? 'Copied ✓ — paste it into a text, DM, or email.' : 'Press Ctrl+C to copy.'
    say('fl-msg', said)
    await pause(4000)
    // Another message may have come up during the four seconds. Only the one set here is cleared.
    if ($('fl-msg')!.textContent === said) say('fl-msg')
  },
}

/**
 * The menu itself carries the type and id of its subject as data attributes. It is disabled while
 * the request runs, so a second choice can't overtake the first.
 */
export async function keepWinback(select: HTMLSelectElement): Promise<void> {
  select.disabled = true
  const { type, id } = select.dataset
  const { error } = await ask('set_winback', {
    p_subject_type: type!,
    p_subject_id: id!,
    p_status: select.value,
    p_note: '',
  })
  select.disabled = false
  if (error) window.alert(`Couldn't update win-back: ${explain(error.message)}`)
}
