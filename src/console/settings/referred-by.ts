/*
 * Shows who referred a business or lets its owner enter a code. `mountReferredBy` takes the code
 * that it is given, or asks `referrerOf`, and `showReferrer` then draws over the form. `save`
 * cleans what was typed and hands it to `attachCode`; if that isn't taken, it reads the settings
 * again, to tell a business that has a referrer by now from a code that was refused.
 */
import { readSettingsOf } from '../../business/read-settings'
import { busy } from '../../core/busy'
import { whyUnsaved } from '../../core/failure'
import { draw, html } from '../../core/html'
import { publish, WF } from '../../core/namespace'
import { $, say } from '../../core/page'
import { attachCode } from '../../shell/referral/attach'
import { cleanCode } from '../../shell/referral/code'
import { clearCode } from '../../shell/referral/store'

declare module '../../core/namespace' {
  interface Namespace {
    mountReferredBy?: typeof mountReferredBy
  }
}

const UNKNOWN =
  "That code wasn't found, or this account is past the window for adding one. Check the code with whoever invited you — if it's right, contact support and we'll sort it out."

/** Shows who referred a business, or asks for their code. A page that has it passes what is stored. */
export async function mountReferredBy(business: string, known?: string | null): Promise<void> {
  const panel = $('refby-wrap')
  if (!panel || panel.dataset.mounted) return
  panel.dataset.mounted = '1'
  const button = $('refby-save')!
  button.addEventListener('click', () => busy(button, () => save(business)))
  const code = known ?? (await referrerOf(business))
  if (code) return showReferrer(code)
  // Only an explicit `false` shuts somebody out: where no permissions are set, the form opens. It
  // opens after the read, so nobody types a code while a stored one may still turn up.
  if (WF.perm?.canManageUsers !== false) panel.querySelector('fieldset')!.disabled = false
  else draw(panel, html`<p>Only the account owner can add a referral code.</p>`)
}

/** Without an answer it counts as open: the backend takes no second code. */
async function referrerOf(business: string): Promise<string | null | undefined> {
  const settings = await readSettingsOf(business, { anew: true }).catch(() => null)
  return settings?.referred_by_code
}

async function save(business: string): Promise<void> {
  const code = cleanCode($<HTMLInputElement>('refby-code')!.value)
  say('refby-msg')
  if (!code) return say('refby-msg', 'Enter the referral code first.', 'err')
  const { taken, failure } = await attachCode(code, 'self-serve')
  if (!taken) {
    // Another device was first, or the answer to an earlier press got lost.
    const stored = await referrerOf(business)
    if (stored) return showReferrer(stored)
    // A failure gets its own explanation; a refusal without one means that the code itself didn't
    // do.
    return say('refby-msg', failure ? whyUnsaved('code', { message: failure }) : UNKNOWN, 'err')
  }
  clearCode()
  // This draws over the form, so the message below has to stand outside `refby-wrap` to be seen.
  showReferrer(code)
  const who =
    taken === 'attach_homeowner_referral'
      ? 'the homeowner who referred you is now on record'
      : 'your referrer will get credit'
  say('refby-msg', `Saved ✓ — ${who}.`, 'ok')
}

function showReferrer(code: string): void {
  draw($('refby-wrap'), html`<p>You were referred by <b>${code}</b> ✓ — they earn while you stay subscribed.</p>`)
}

publish({ mountReferredBy })
