/*
 * Decides what somebody who opens the console of a firm gets to see, and sets it up. Without a
 * session that is the sign-in form. With one, the type of account may lead on to another page, and
 * the role from the backend either turns the person away or settles which views stay. Views that
 * aren't for them are removed before the parts of the console start, and the content is revealed
 * last. The start is handed out through `portal` and not made here.
 */
import { applyBranding } from '../../business/branding'
import { supa } from '../../core/client'
import { draw, html } from '../../core/html'
import { logOut, watchSession } from '../../core/log-out'
import { portal } from '../../core/namespace'
import { $ } from '../../core/page'
import { toast } from '../../core/toast'
import { fetchLaterAreas, run } from '../../shell/areas'
import type {} from '../../shell/frame'
import { clearCode, storedCode } from '../../shell/referral/store'
import { offerGoogle, on, onLink } from '../../shell/sign-in/fields'
import { leaveFor } from '../../shell/sign-in/go-home'
import { turnAway } from '../../shell/sign-in/turn-away'
import { startHub } from '../hub/hub'
import { askForReset, goOnToView, signIn, withGoogle } from '../sign-in'
import { startAdding } from './add'
import { startBranding } from './branding'
import { startDirectory } from './directory'
import { startPortfolio } from './portfolio'
import { startStaff } from './staff'
import { startVerification } from './verify'

declare module '../../core/namespace' {
  interface Portal {
    initAgency?: typeof initAgency
  }
}

/** What people of a firm are called after their name. */
const TAGS = new Map([
  ['owner', 'Agent'],
  ['manager', 'Manager'],
  ['viewer', 'Viewer'],
])

/**
 * Each name belongs to an element such as `view-staff`.
 */
const FOR_OWNERS = ['staff', 'branding', 'add']

/** Opens the console of a bookkeeping firm for its owner and its people. */
export async function initAgency(): Promise<void> {
  if (!supa) return leaveFor('index')
  void applyBranding()
  const { data } = await supa.auth.getSession()
  const user = data.session?.user
  if (!user) return showSignIn()
  goOnToView()
  void attachReferrer()
  void run('_churnSurvey')
  // The page is left only if `logOut` reports success.
  $('logout')!.addEventListener('click', async () => (await logOut()) && leaveFor('index'))
  watchSession()

  // Neither question needs the other's answer, so both are asked at once. `maybeSingle` gives null
  // for a missing row instead of an error, which keeps "no profile" apart from "could not be
  // read".
  const [account, { data: profile, error }] = await Promise.all([
    supa.from('agency_accounts').select('agent_type').eq('user_id', user.id).maybeSingle(),
    supa.from('profiles').select('role, full_name, business, is_agency').eq('id', user.id).maybeSingle(),
  ])
  // Partners who became agents have a console of their own, with what they earn.
  const isHere = window.location.pathname.includes('affiliateagent')
  // `replace` keeps this page out of the history, so Back doesn't run into the redirect again, and
  // the hash carries the chosen view along. Without `isHere` the partner's page would keep sending
  // itself to itself.
  if (account.data?.agent_type === 'affiliate' && !isHere) {
    return window.location.replace(`affiliateagent.html${window.location.hash}`)
  }

  const { data: role, error: unread } = await supa.rpc('my_agency_role')
  // Has to come before the next check: after a failed reading the role is missing too, and a
  // member would be turned away for a bad connection.
  if (error || unread) return offerAgain()
  if (!profile || !role) {
    return turnAway(
      profile?.role === 'super_admin'
        ? html`You're a super-admin — agencies are managed from the <a href="boss.html#view-agencies">Super-admin console → Agencies</a>.
            <br><small class="muted">This is the agent's own console (for bookkeeping firms).</small>`
        : html`This is the bookkeeping-agent console. <a href="dashboard.html">Go to your dashboard</a>`,
    )
  }
  // The role counts here, not `is_agency`: the platform's owner can have it without the firm being
  // theirs.
  const isOwner = role === 'owner'
  if (!isOwner) for (const view of FOR_OWNERS) $(`view-${view}`)?.remove()
  // Its papers show who the person is whose firm it is: not the platform's owner, who judges them.
  if (profile.is_agency) startVerification(user.id)
  else $('view-verify')?.remove()
  // Without a name the business console opens a client's.
  $<HTMLAnchorElement>('own-books')!.search = `as=${user.id}`
  const name = profile.full_name || user.email || ''
  const who = $('who-name')!
  // The business goes before the person's name, and a role that `TAGS` doesn't list reads
  // Bookkeeper, as in `Ann · Bookkeeper`.
  who.textContent = `${profile.business || name} · ${TAGS.get(role) ?? 'Bookkeeper'}`
  who.dataset.person = name
  window.__auditActor = user.id
  window.__auditActorName = name
  window.__auditRole = profile.role || 'agency'

  startPortfolio({
    mayStage: isOwner || role === 'manager',
    empty: isOwner
      ? 'No clients yet — add your first with “+ Add client”.'
      : 'No clients yet — the owner of your firm chooses whose books you open.',
    suspended: 'unpaid',
    hints: true,
    refuse: (why) => toast(why || 'Only the firm owner or a manager can change a client’s stage.'),
  })
  startHub()
  if (isOwner) {
    startAdding()
    void startDirectory()
    startStaff()
  }
  // Runs for everybody, since the brand is shown to all who work here; the flag keeps it from the
  // form, which is gone for the others. Nobody waits for it before the content appears.
  void startBranding(isOwner)
  $('loading')!.hidden = true
  $('content')!.hidden = false
  window.__setupMenu?.()
  void fetchLaterAreas()
}

/**
 * Shows the form in place of the console. Signing in reloads the page, so the start is made afresh
 * with the session.
 */
function showSignIn(): void {
  $('login')!.hidden = false
  $('console')!.hidden = true
  on('login-form', 'submit', (event) => {
    event.preventDefault()
    void signIn(async () => window.location.reload())
  })
  onLink('forgot', () =>
    askForReset({
      page: '/app/reset.html',
      asks: 'Enter your email above first.',
      sent: (email) => `Password-reset link sent to ${email}.`,
    }),
  )
  offerGoogle(window.WRENFOLD_CONFIG?.GOOGLE_SIGN_IN)
  on('google-btn', 'click', withGoogle)
}

/**
 * Trying again reloads the page, since a second start within it would add the listener for logging
 * out twice.
 */
function offerAgain(): void {
  const line = $('loading')!
  draw(line, html`Your console could not be loaded. <button type="button" class="mini">Try again</button>`)
  line.querySelector('button')!.addEventListener('click', () => window.location.reload())
}

/** A partner may have sent the firm. A code that isn't taken stays for the next start, and nobody waits for it. */
async function attachReferrer(): Promise<void> {
  const code = storedCode()
  if (!code) return
  const { data } = await supa.rpc('attach_agency_referral', { p_code: code })
  // A failed call has null here and keeps the code, just as a refusal does.
  if (data === true) clearCode()
}

portal.initAgency = initAgency
