import { busy } from '../core/busy'
import { prepareFormats } from '../core/format'
import { $, say } from '../core/page'
import { drawn } from '../core/pause'
import { offerGoogle } from '../shell/sign-in/fields'
import { readDashboard } from './dashboard'
import { enter } from './enter'
import { affRenderQuest } from './overview/quest'
import { affRender } from './render'

type View = 'overview' | 'referrals' | 'team' | 'earnings' | 'account'

const root = document.documentElement

/** Starts one of the partner pages. All hold the same views, and show one of them. */
export async function initAffiliatePage({ page }: { page: View }): Promise<void> {
  $(`view-${page}`)!.classList.add('active')
  document.querySelector(`.pages [data-view="${page}"]`)!.setAttribute('aria-current', 'page')
  offerGoogle(window.WRENFOLD_CONFIG?.GOOGLE_SIGN_IN)
  for (const [id, event, answer] of [
    ['login-form', 'submit', () => atDoor(({ signIn }) => signIn(load))],
    ['forgot', 'click', () => atDoor(({ askForReset }) => askForReset())],
    ['google-btn', 'click', () => atDoor(({ withGoogle }) => withGoogle())],
    ['logout', 'click', () => atDoor(({ leave }) => leave())],
    ['read-again', 'click', () => busy($('read-again'), load)],
  ] as const) {
    $(id)?.addEventListener(event, (happened) => {
      happened.preventDefault()
      answer()
    })
  }
  // The page saw in what the device keeps whether somebody is signed in. Whoever comes back from Google is as well.
  if (root.dataset.signedIn !== undefined || (await import('./sign-in').then(({ isSignedIn }) => isSignedIn()))) {
    await load()
  }
}

/** The card in front answers at once; what asks the backend comes with its client, which is large. */
function atDoor(act: (door: typeof import('./sign-in')) => Promise<void>): void {
  import('./sign-in').then(act, () =>
    say('msg', 'This page could not be loaded completely. Check your connection, then reload it.', 'err'),
  )
}

async function load(): Promise<void> {
  prepareFormats()
  const dash = await enter(readDashboard, load)
  if (root.dataset.signedIn === undefined) return
  if (dash) {
    $('unread')!.hidden = Boolean(dash.team && dash.referrals && dash.funnel && dash.clicks)
    affRenderQuest(dash)
    affRender(dash)
  }
  await drawn()
  const { fillPanels } = await import('./panels')
  if (dash) await fillPanels(dash)
}
