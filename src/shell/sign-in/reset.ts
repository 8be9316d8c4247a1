import { applyBranding } from '../../business/branding'
import { supa } from '../../core/client'
import { portal } from '../../core/namespace'
import { $, say } from '../../core/page'
import { brokenLink, describe, on } from './form'

declare module '../../core/namespace' {
  interface Portal {
    initReset?: typeof initReset
  }
}

/** The sign-in pages that a reset can be asked from, by the key that the mailed link carries. */
const RETURN_PAGES = new Map([
  ['worker', 'worker-login'],
  ['affiliate', 'affiliate'],
  ['warehouse', 'warehouse-app'],
  ['deliveries-office', 'deliveries-office'],
  ['trade', 'trade-app'],
  ['books', 'books-app'],
  ['deliveries', 'deliveries-app'],
])

const LINE = 'reset-msg'

/** Where the mailed link lands: a new password, then back to the sign-in page it was asked from. */
export async function initReset(): Promise<void> {
  applyBranding()
  if (!supa) return say(LINE, 'Portal not connected.', 'err')
  const page = RETURN_PAGES.get(new URLSearchParams(window.location.search).get('role') ?? '') ?? 'index'
  const broken = brokenLink('Go back to sign in and ask for a new one.')
  if (broken) say(LINE, broken, 'err')
  else nameAccount()
  on('reset-form', 'submit', (event) => {
    event.preventDefault()
    // Without the link's own session the change would hit whoever else is signed in on this device.
    if (broken) say(LINE, broken, 'err')
    else change(page)
  })
}

portal.initReset = initReset

/** Password managers then know which of their entries changes. */
async function nameAccount(): Promise<void> {
  const { data } = await supa.auth.getSession()
  $<HTMLInputElement>('account')!.value = data.session?.user.email ?? ''
}

async function change(returnPage: string): Promise<void> {
  const field = $<HTMLInputElement>('new-pass')!
  if (field.value.length < 6) {
    field.focus()
    return say(LINE, 'Use at least 6 characters.', 'err')
  }
  const button = $<HTMLButtonElement>('reset-btn')!
  button.disabled = true
  const { error } = await supa.auth.updateUser({ password: field.value })
  if (error) {
    button.disabled = false
    return say(LINE, describe(error), 'err')
  }
  say(LINE, 'Password updated — redirecting to sign in…', 'ok')
  setTimeout(() => window.location.replace(`${returnPage}.html`), 1500)
}
