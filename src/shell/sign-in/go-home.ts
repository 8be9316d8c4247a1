import { supa } from '../../core/client'
import { recall, tab } from '../../core/memory'
import { publish } from '../../core/namespace'
import { consoleFor, goesOnTo, standingMatters } from './destination'

declare module '../../core/namespace' {
  interface Namespace {
    gotoHome?: typeof gotoHome
  }
}

const ASKED = 'wf_asked'

/** Takes the signed-in person to their console, and answers their role. Each console checks again who comes in. */
export async function gotoHome(): Promise<string | null | undefined> {
  const { data } = await supa.auth.getSession()
  if (!data.session) return void leaveFor('index')
  const { data: profile } = await supa
    .from('profiles')
    .select('role, is_agency')
    .eq('id', data.session.user.id)
    .maybeSingle()
  const standing = standingMatters(profile?.role) ? await readStanding() : null
  const home = consoleFor({
    role: profile?.role,
    isAgency: profile?.is_agency,
    lastConsole: recall('wf_last_console'),
    standing,
  })
  const asked = tab.recall(ASKED)
  tab.forget(ASKED)
  window.location.replace(goesOnTo(home, asked, tab.recall('wf_goto')))
  return profile?.role
}

async function readStanding() {
  const { data } = await supa.rpc('my_agent_promotion')
  return Array.isArray(data) ? data[0] : data
}

/** A notice or a mailed link led somebody to a console who has to sign in first. They come back to what it was about. */
export function leaveForSignIn(page = 'index'): void {
  const { pathname, search, hash } = window.location
  tab.keep(ASKED, pathname.slice(pathname.lastIndexOf('/') + 1) + search + hash)
  leaveFor(page)
}

export function leaveFor(page: string): void {
  window.location.replace(`${page}.html`)
}

publish({ gotoHome })
