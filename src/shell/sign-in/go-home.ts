import { supa } from '../../core/client'
import { recall } from '../../core/memory'
import { publish } from '../../core/namespace'
import { consoleFor, standingMatters } from './destination'

declare module '../../core/namespace' {
  interface Namespace {
    gotoHome?: typeof gotoHome
  }
}

/** Takes the signed-in person to their console. Each console checks again who comes in. */
export async function gotoHome(): Promise<void> {
  const { data } = await supa.auth.getSession()
  if (!data.session) return leaveFor('index')
  const { data: profile } = await supa
    .from('profiles')
    .select('role, is_agency')
    .eq('id', data.session.user.id)
    .maybeSingle()
  const standing = standingMatters(profile?.role) ? await readStanding() : null
  leaveFor(
    consoleFor({
      role: profile?.role,
      isAgency: profile?.is_agency,
      lastConsole: recall('wf_last_console'),
      standing,
    }),
  )
}

async function readStanding() {
  const { data } = await supa.rpc('my_agent_promotion')
  return Array.isArray(data) ? data[0] : data
}

export function leaveFor(page: string): void {
  window.location.replace(`${page}.html`)
}

publish({ gotoHome })
