import { applyBranding } from '../business/branding'
import { supa } from '../core/client'
import { draw, html, type Markup } from '../core/html'
import { logOut, watchSession } from '../core/log-out'
import { $ } from '../core/page'
import { leaveFor, leaveForSignIn } from '../shell/sign-in/go-home'
import { turnAway } from '../shell/sign-in/turn-away'

/** Who runs the platform, in which of its roles. */
export interface Operator {
  id: string
  role: string
}

const UNREAD = html`Your account couldn’t be read. Check your connection. <a href="">Try again</a>`

/**
 * Lets somebody into a console if they have one of these roles, and puts their name on whatever they do there. Others can only
 * sign out or follow the refusal's links.
 */
export async function letIn(
  page: 'admin' | 'boss',
  roles: Record<string, string>,
  refusal: Markup,
): Promise<Operator | undefined> {
  if (!supa) {
    leaveFor('index')
    return
  }
  void applyBranding()
  const { data } = await supa.auth.getSession()
  const user = data.session?.user
  if (!user) {
    leaveForSignIn()
    return
  }
  $('logout')?.addEventListener('click', async () => (await logOut()) && leaveFor('index'))
  watchSession()

  const { data: profile, error } = await supa.from('profiles').select('role, full_name').eq('id', user.id).maybeSingle()
  if (error) {
    draw($('loading'), UNREAD)
    return
  }
  const role = profile?.role ?? ''
  if (!Object.hasOwn(roles, role)) {
    turnAway(refusal)
    return
  }
  const name = profile!.full_name || user.email || ''
  $('who-name')!.textContent = `${name} · ${roles[role]}`
  window.__auditActor = window.__shareUser = user.id
  window.__auditActorName = name
  window.__auditRole = role
  remember(page)
  return { id: user.id, role }
}

/** Shows the console. */
export function openConsole(): void {
  $('loading')!.hidden = true
  $('content')!.hidden = false
  window.__setupMenu?.()
}

/** A super-admin comes back to the console that they used last. */
function remember(page: 'admin' | 'boss'): void {
  try {
    localStorage.setItem('wf_last_console', page)
  } catch {
    // They choose again.
  }
}
