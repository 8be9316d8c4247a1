import { busy } from '../core/busy'
import { draw, html } from '../core/html'
import { $ } from '../core/page'

const { dataset } = document.documentElement

/**
 * Shows a partner's page as soon as what it is about has been read, which is null for whoever is no partner. Whose session has
 * ended sees the card in front of it; `again` is offered when the reading failed.
 */
export async function enter<Found>(
  read: () => Promise<Found | null>,
  again: () => Promise<void>,
): Promise<Found | null | undefined> {
  const found = await read().catch(() => undefined)
  if (found === undefined && (await isLoggedOut())) {
    delete dataset.signedIn
    return undefined
  }
  dataset.signedIn = ''
  $('opening')!.hidden = found !== undefined
  $('notaff')!.hidden = found !== null
  $('dash-body')!.hidden = !found
  if (found === undefined) offer(again)
  return found
}

/** What can't be found out now counts for the person. */
async function isLoggedOut(): Promise<boolean> {
  try {
    const { isSignedIn } = await import('./sign-in')
    return !(await isSignedIn())
  } catch {
    return false
  }
}

function offer(again: () => Promise<void>): void {
  const line = $('opening')!
  draw(
    line,
    html`This page couldn’t be read. Check your connection. <button type="button" class="btn quiet">Try again</button>`,
  )
  const button = line.querySelector('button')!
  button.addEventListener('click', () => busy(button, again))
}
