import { supa } from '../../core/client'
import { explain } from '../../core/failure'

/** Why the backend took no step, in its own words. It refuses suspended drivers everything: they are signed out. */
export function refusal(message: string): string {
  void leaveIfSuspended()
  return explain(message)
}

/** Opened anew, the page signs out whoever is suspended and says so. */
export async function leaveIfSuspended(): Promise<void> {
  const id = (await supa.auth.getSession()).data.session?.user.id
  if (!id) return
  const { data } = await supa.from('profiles').select('active').eq('id', id).maybeSingle()
  if (data?.active === false) window.location.reload()
}
