import { applyBranding } from '../../business/branding'
import { localise } from '../../business/locale/countries'
import { supa } from '../../core/client'
import { watchSession } from '../../core/log-out'
import { publish } from '../../core/namespace'
import { $, say } from '../../core/page'
import { fetchLaterAreas } from '../../shell/areas'
import { isForAnother, openByCard, showCard, wireLogOut } from '../../shell/sign-in/card'
import { onLink } from '../../shell/sign-in/fields'
import { describe } from '../../shell/sign-in/form'
import { leaveFor } from '../../shell/sign-in/go-home'
import { twice } from '../reading'
import { readSettings } from '../settings-row'
import { type Scope, wireViews } from '../views'
import { entryOf } from './entry'
import { wireTabs } from './tabs'

/** An office app: its own sign-in card, and a few of the console's views under a row of tabs. */
export interface OfficeApp {
  /** What the ids of its card and its bar begin with. */
  prefix: string
  /** What its page is called where a mailed link leads back to it. */
  name: string
  /** Only for people who see the business's money. */
  needsMoney?: boolean
  /** Fills what its views don't read by themselves. */
  fill?(scope: Scope): unknown
}

export async function launch(app: OfficeApp): Promise<void> {
  const part = (name: string) => $(app.prefix + name)!
  if (!supa) return leaveFor('index')
  applyBranding()
  wireForgotten(app, part)
  wireLogOut(part('logout'))
  await openByCard(app.prefix, () => enter(app, part))
}

type Part = (name: string) => HTMLElement

function wireForgotten(app: OfficeApp, part: Part): void {
  onLink(`${app.prefix}forgot`, async () => {
    const address = (part('email') as HTMLInputElement).value.trim()
    if (!address) return say(part('auth-msg'), 'Enter your email above first.', 'err')
    say(part('auth-msg'), 'Sending reset…')
    const redirectTo = `${window.location.origin}/app/reset.html?role=${app.name}`
    const { error } = await supa.auth.resetPasswordForEmail(address, { redirectTo })
    if (error) say(part('auth-msg'), describe(error), 'err')
    else say(part('auth-msg'), 'If that email has an account, a reset link is on its way.', 'ok')
  })
}

async function enter(app: OfficeApp, part: Part): Promise<unknown> {
  const user = (await supa.auth.getSession()).data.session!.user
  const { data: profile, error } = await twice(() =>
    supa.from('profiles').select('full_name, role, employer, staff_role, active').eq('id', user.id).maybeSingle(),
  )
  // A guess could be somebody else's business.
  if (error) return 'Your account could not be loaded. Check your connection, then sign in again.'
  const entry = entryOf({ id: user.id, ...profile }, app.needsMoney ?? false)
  if (typeof entry === 'string') {
    if (profile?.active === false) await supa.auth.signOut({ scope: 'local' })
    return showCard(app.prefix, entry)
  }

  const { business, perm } = entry
  const name = profile?.full_name || user.email || ''
  const staff = profile?.role === 'staff'
  Object.assign(window, {
    __meRole: profile?.role ?? null,
    __effTenant: business,
    __shareOwner: business,
    __shareUser: user.id,
    __auditActor: user.id,
    __auditActorName: name,
    __auditRole: profile?.role ?? null,
    __canApprovePayroll: !staff,
  })
  publish({ perm })
  // Taxes, lunch and overtime follow the business's own rules.
  const settings = await readSettings(business)
  if (settings.error) return 'Your settings could not be loaded. Check your connection, then sign in again.'
  if (isForAnother(app.prefix)) return ''
  localise(settings.data ?? {})

  part('who').textContent = staff ? `${name} · staff` : name
  const scope = { user: { id: business, email: user.email }, perm }
  wireViews(scope)
  part('login').hidden = true
  part('main').hidden = false
  wireTabs(part('tabs'))
  watchSession(user.id)
  await fetchLaterAreas()
  await app.fill?.(scope)
}
