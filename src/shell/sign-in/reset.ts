import { applyBranding } from '../../business/branding'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { tab } from '../../core/memory'
import { portal } from '../../core/namespace'
import { $, say, untilGone } from '../../core/page'
import { pause } from '../../core/pause'
import { setPassword } from '../new-password'
import { on } from './fields'
import { brokenLink, describe } from './form'
import { invitation } from './invitation'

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

const ADVICE = 'Go back to sign in and ask for a new one.'
const NO_LINK = `A new password can only be chosen from the link in your email. ${ADVICE}`
const LINE = 'reset-msg'
/** In this tab's memory: whose link led here. Reloading the page takes the link out of the address. */
const OPENED_FOR = 'wf_reset_for'

/** Where the mailed link lands: a new password, then back to the sign-in page it was asked from. */
export async function initReset(): Promise<void> {
  applyBranding()
  if (!supa) return say(LINE, 'Portal not connected.', 'err')
  const page = RETURN_PAGES.get(new URLSearchParams(window.location.search).get('role') ?? '') ?? 'index'
  const door = `${page}.html${invitation ? `?${new URLSearchParams({ invite: invitation })}` : ''}`
  // Also whoever has to ask for another link keeps the invitation.
  if (invitation) $<HTMLAnchorElement>('back')!.href = door
  const linked = new URLSearchParams(window.location.hash.slice(1)).get('access_token')
  const broken = brokenLink(ADVICE)
  if (broken) tab.forget(OPENED_FOR)
  const ready = nameAccount(linked).then((named) => {
    if (!named) say(LINE, broken ?? NO_LINK, 'err')
  })
  on('reset-form', 'submit', (event) => {
    event.preventDefault()
    busy($('reset-btn'), async () => {
      await ready
      if (await isOpenedFor()) await change(door)
      else say(LINE, broken ?? NO_LINK, 'err')
    })
  })
}

portal.initReset = initReset

/** Password managers then know which of their entries changes. Answers false when no link has led here. */
async function nameAccount(linked: string | null): Promise<boolean> {
  const { session } = (await supa.auth.getSession()).data
  if (linked && session?.access_token === linked) tab.keep(OPENED_FOR, session.user.id)
  const opened = await isOpenedFor()
  if (opened) $<HTMLInputElement>('account')!.value = session?.user.email ?? ''
  return opened
}

/** Without the link's own session the change would hit whoever else is signed in on this device. */
async function isOpenedFor(): Promise<boolean> {
  const { session } = (await supa.auth.getSession()).data
  return Boolean(session) && session!.user.id === tab.recall(OPENED_FOR)
}

async function change(door: string): Promise<void> {
  const field = $<HTMLInputElement>('new-pass')!
  if (field.value.length < 6) {
    field.focus()
    return say(LINE, 'Use at least 6 characters.', 'err')
  }
  const { error } = await setPassword(supa, field.value)
  if (error) return say(LINE, describe(error), 'err')
  tab.forget(OPENED_FOR)
  say(LINE, 'Password updated — redirecting to sign in…', 'ok')
  await pause(1500)
  window.location.replace(door)
  await untilGone()
}
