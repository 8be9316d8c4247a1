import { busy } from '../core/busy'
import { prepareFormats } from '../core/format'
import { draw, safe } from '../core/html'
import { publish } from '../core/namespace'
import { $, say } from '../core/page'
import { drawn } from '../core/pause'
import { offerGoogle } from '../shell/sign-in/fields'
import { readDashboard } from './dashboard'
import { enter } from './enter'
import { offerHere, showView } from './menu'
import { affRenderQuest } from './overview/quest'
import { affRender } from './render'

declare module '../core/namespace' {
  interface Namespace {
    initAffiliatePage?: typeof initAffiliatePage
  }
}

interface Options {
  /** The view that the page is for; the menu leads to the pages of the others. Without one they all take turns on this page. */
  page?: 'overview' | 'referrals' | 'team' | 'earnings' | 'account'
  /** What stands in the top bar and on the sign-in card, where it isn't what the page's markup says. `brand` is markup, too. */
  brand?: string
  h1?: string
  sub?: string
  /** Whether people may sign in with Google here. */
  oauth?: boolean
  /** Whether partners who keep books as agents find their clients here. */
  agent?: boolean
}

const root = document.documentElement

let options: Options = {}

/** Starts one of the partner pages. */
export async function initAffiliatePage(given: Options = {}): Promise<void> {
  const isFirst = root.dataset.partners === undefined
  root.dataset.partners = ''
  options = given
  const { page = 'overview', brand, h1, sub, oauth } = given
  showView(page)
  if (brand) draw(document.querySelector('.app-bar .brand > span'), safe(brand))
  if (h1) document.querySelector('.door h1')!.textContent = h1
  if (sub) document.querySelector('.door h1 + p')!.textContent = sub
  offerGoogle(oauth && window.WRENFOLD_CONFIG?.GOOGLE_SIGN_IN)
  if (isFirst) listen()
  // The page saw in what the device keeps whether somebody is signed in. Whoever comes back from Google is as well.
  if (root.dataset.signedIn !== undefined || (await import('./sign-in').then(({ isSignedIn }) => isSignedIn()))) {
    await load()
  }
}

function listen(): void {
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
    if (options.agent && dash.is_agent) offerHere($<HTMLAnchorElement>('tab-clients')!)
  }
  await drawn()
  const { fillPanels } = await import('./panels')
  if (!dash) return
  if (!options.page) {
    const { showHere } = await import('./tabs')
    showHere(document.querySelectorAll<HTMLAnchorElement>('.pages [data-view]:not([hidden])'))
  }
  await fillPanels(dash, load)
}

publish({ initAffiliatePage })
