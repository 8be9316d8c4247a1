/*
 * Runs the page from the agreement to the wait for a decision. The forms are wired first, then the
 * standing of whoever is signed in is read and decides which cards are seen. Accepting the terms
 * reads the standing again, so the cards follow what the backend has stored.
 */
import { busy } from '../../core/busy'
import { explain } from '../../core/failure'
import { $, say } from '../../core/page'
import { drawn } from '../../core/pause'
import { on } from '../../shell/sign-in/fields'
import { ask } from '../backend'
import { readStanding, type Standing } from '../dashboard'
import { enter } from '../enter'
import { takePapers } from './papers-form'

/** The page on which partners agree to the terms and then show who they are. */
export async function startVerification(): Promise<void> {
  const agree = $<HTMLInputElement>('agree')!
  const accepts = $<HTMLButtonElement>('agree-btn')!
  // A browser may bring the tick back on a reload without a change event, so the button takes its
  // state at once.
  accepts.disabled = !agree.checked
  agree.addEventListener('change', () => (accepts.disabled = !agree.checked))
  on('agree-form', 'submit', (event) => {
    event.preventDefault()
    void busy(accepts, accept)
  })
  takePapers({
    line: 'kyc-msg',
    noVideo:
      'Please attach your face video (passport-photo style: straight, then left, then right, no hat/sunglasses).',
    sent() {
      // The cards are switched by hand here, without reading the standing again.
      $('kyc-card')!.hidden = true
      $('state-review')!.hidden = false
      window.scrollTo(0, 0)
    },
  })
  // The attribute counts by being there, even with an empty value.
  if (document.documentElement.dataset.signedIn !== undefined) await load()
  await drawn()
  await import('./later')
}

async function load(): Promise<void> {
  const standing = await enter(readStanding, load)
  if (standing) show(standing)
}

function show({ agreement_accepted_at, kyc_status, kyc_legal_name }: Standing): void {
  $('agreement-card')!.hidden = agreement_accepted_at !== null
  $('identity')!.hidden = agreement_accepted_at === null
  $('state-verified')!.hidden = kyc_status !== 'verified'
  $('state-review')!.hidden = kyc_status !== 'submitted'
  // The form stays open for a rejected partner, who can send papers again.
  $('kyc-card')!.hidden = kyc_status === 'verified' || kyc_status === 'submitted'
  // This runs again after the terms are accepted, so a name that is already in the field is kept.
  $<HTMLInputElement>('k-name')!.value ||= kyc_legal_name ?? ''
  $('kyc-rejected')!.hidden = kyc_status !== 'rejected'
  if (kyc_status === 'rejected') void sayWhy()
}

async function sayWhy(): Promise<void> {
  const { data: reason } = await ask('my_affiliate_kyc_reason', {})
  $('kyc-reason')!.textContent = reason ? `Reason: ${reason}` : ''
}

async function accept(): Promise<void> {
  say('agree-msg', 'Saving…')
  const { data, error } = await ask('accept_affiliate_agreement', { p_version: 'v1' })
  // Nothing but a plain true counts as saved, so an answer without an error can still be a
  // refusal.
  if (data !== true) {
    const why = error ? explain(error.message) : "Couldn't save your acceptance."
    return say('agree-msg', `Couldn't save: ${why}`, 'err')
  }
  say('agree-msg')
  await load()
  window.scrollTo(0, 0)
}
