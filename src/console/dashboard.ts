import type { User } from '@supabase/supabase-js'
import { applyBranding } from '../business/branding'
import { localise } from '../business/locale/countries'
import { followLanguage } from '../business/reading-language'
import { supa } from '../core/client'
import { prepareFormats } from '../core/format'
import { draw, html } from '../core/html'
import { logOut, watchSession } from '../core/log-out'
import { lookOnly } from '../core/looking'
import { portal, publish } from '../core/namespace'
import { $ } from '../core/page'
import { drawn, pause } from '../core/pause'
import { completePage } from '../core/whole-page'
import { fetchLaterAreas, run } from '../shell/areas'
import type {} from '../shell/frame'
import { leaveFor, leaveForSignIn } from '../shell/sign-in/go-home'
import { addressOf } from './address'
import { applySettings } from './apply-settings'
import { tellWhoActs } from './banner'
import { mountSwitcher } from './businesses/switcher'
import { greet } from './greeting'
import { expectProgress } from './home/progress'
import { billRecurring, fillOverview, showFigures } from './overview/figures'
import { inTime, surely, twice } from './reading'
import { keepTimeZone, readSettings, rememberSettings } from './settings-row'
import { showGuide } from './setup-guide/guide'
import { type Business, readStart, readToday, type Start } from './start'
import { type Permissions, type Place, placeOf } from './tenant'
import { type Scope, wireViews } from './views'
import { type Person, personOf } from './visitor'

declare module '../core/namespace' {
  interface Portal {
    initDashboard?: typeof initDashboard
  }
  interface Namespace {
    /** What the signed-in person may do in the business that the console shows. */
    perm?: Permissions
  }
}

declare global {
  interface Window {
    /** The business that the console shows. */
    __effTenant?: string
    /** The signed-in person's role. */
    __meRole?: string | null
    /** False makes payroll and pay rates view-only. */
    __canApprovePayroll?: boolean
  }
}

/** Opens the business console for whoever is signed in. */
export async function initDashboard(): Promise<void> {
  if (!supa) return leaveFor('index')
  try {
    const user = await signedIn()
    if (!user) return leaveForSignIn()
    $('logout')?.addEventListener('click', leave)
    // The page waits for this answer alone, so it is asked first.
    const asked = readStart()
    void applyBranding()
    void run('_churnSurvey')
    void prepareFormats()
    const start = await asked
    const person = personOf(user, start)
    const place = placeOf(person)
    if (place.page === 'suspended') return showSuspended()
    const closed = start.businesses.find(({ client_id, suspended }) => suspended && client_id === start.business)
    if (closed) return showClosed(closed)
    if (place.page !== 'dashboard') return leaveFor(place.page)
    if (place.as === 'operator' && place.business.toLowerCase() !== start.business) return leadOn(place.business)
    // Only the address makes every request name the business, for those who have several.
    if (person.clients?.length && ![person.id, person.asked].includes(place.business)) {
      return changeTo(place.business)
    }
    await open(person, place, start)
  } catch (error) {
    console.warn(error)
    if (await hasEnded()) return leaveForSignIn()
    showInstead(
      'Your account could not be loaded',
      'Nothing is lost. Check your connection, then try again.',
      'Try again',
      () => window.location.reload(),
    )
  }
}

/** Opens the console of a business, at what this address asks for. */
function changeTo(business: string): void {
  const query = new URLSearchParams(window.location.search)
  query.set('as', business)
  window.location.replace(`dashboard.html?${query}${window.location.hash}`)
}

/** Whom an operator asked for is no business: one of its people, whom their search finds too, or an account that is gone. */
async function leadOn(asked: string): Promise<void> {
  const found = await surely(() => supa.from('profiles').select('employer').eq('id', asked).maybeSingle())
  if (found?.employer) return changeTo(found.employer)
  showInstead(
    'There is no such business',
    'It may have been deleted, or you may not work in it.',
    'Back to the admin console',
    () => leaveFor('admin'),
  )
}

async function open(person: Person, place: Place, start: Start): Promise<void> {
  followLanguage(person.id)
  const { business, perm } = place
  const { settings: early, today } =
    start.business === business ? start : { settings: null, today: await readToday(business) }
  // What failed among all the rest may well be had by itself.
  const answer = early ? rememberSettings(business, early.row) : await readSettings(business)
  // Before the first figure stands on the page.
  if (answer.data) localise(answer.data)
  window.__meRole = person.role ?? null
  window.__effTenant = window.__shareOwner = business
  window.__shareUser = person.id
  publish({ perm })
  if (place.as === 'agent' && start.only_looks) lookOnly()
  run('refreshCommandCenter', today)
  expectProgress(today.steps)
  showFigures(today)
  greet(person, business)
  watchSession()
  if (place.as === 'owner') mountSwitcher(person, business)
  const [settings] = await Promise.all([
    applySettings(business, answer),
    tellWhoActs(person, place),
    askForPayroll(person, business),
  ])
  if (place.as === 'owner' && settings) void keepTimeZone(settings)
  // A row that could not be read may well name the industry.
  if (place.as === 'owner' && settings && !settings.industry_pack) {
    const further = person.businesses.find(({ client_id }) => client_id === business)
    run('_showOnboarding', business, further ? { business: further.business_name } : person.profile)
  }

  const scope = { user: business === person.id ? person.user : { id: business, email: person.email }, perm }
  wireViews(scope)
  showGuide(person)
  $('loading')!.hidden = true
  $('content')!.hidden = false
  window.__setupMenu?.()
  void complete(scope)
}

/** Brings the rest once the first figures can be seen: lists and charts, then the code of the other views. */
async function complete(scope: Scope): Promise<void> {
  await drawn()
  completePage()
  await Promise.race([fillOverview(scope), pause(5000)])
  await fetchLaterAreas()
  if (scope.perm.canMoney) billRecurring(scope)
}

async function signedIn(): Promise<User | undefined> {
  const { data, error } = await inTime(supa.auth.getSession())
  // Without a connection an old session can't be renewed, but it isn't over.
  if (error?.name === 'AuthRetryableFetchError') throw error
  return data.session?.user
}

/** Whether the session was ended from elsewhere, by a new password for instance. Only the backend itself can say so. */
async function hasEnded(): Promise<boolean> {
  const { error } = await inTime(supa.auth.getUser()).catch(() => ({ error: null }))
  if (![401, 403].includes(error?.status ?? 0) && error?.name !== 'AuthSessionMissingError') return false
  await supa.auth.signOut({ scope: 'local' })
  return true
}

async function leave(): Promise<void> {
  if (await logOut()) leaveFor('index')
}

async function askForPayroll(person: Person, business: string): Promise<void> {
  const own = !person.firmRole || business === person.id
  window.__canApprovePayroll =
    own || (await twice(() => supa.rpc('staff_can_approve_payroll', { p_client: business }))).data === true
}

function showSuspended(): void {
  showInstead(
    'Account suspended',
    'Your account has been suspended. Please contact Wrenfold Bookkeeping.',
    'Log out',
    leave,
  )
}

function showClosed({ business_name }: Business): void {
  showInstead(
    'Account suspended',
    `${business_name || 'This business'} has been suspended. Please contact Wrenfold Bookkeeping.`,
    'Open your own business',
    () => window.location.assign(addressOf()),
  )
}

/** Puts a card in the place of the console, whose menu would lead nowhere. */
function showInstead(title: string, text: string, action: string, act: () => unknown): void {
  const place = $('loading')!
  document.querySelector<HTMLElement>('.side-menu')!.style.visibility = 'hidden'
  draw(
    place,
    html`<section class="panel empty"><h1>${title}</h1><p>${text}</p><button type="button" class="btn">${action}</button></section>`,
  )
  place.hidden = false
  $('content')!.hidden = true
  place.querySelector('button')?.addEventListener('click', act)
}

portal.initDashboard = initDashboard
