/*
 * Opens a customer's account by its link and draws it in the colours of the business. A single
 * click listener on `content` prints the page for whatever lies within `[data-print]`.
 */
import { draw } from '../../core/html'
import { hideBrokenImages, wear } from '../company'
import { content, openLink } from '../link'
import { type Account, accountView } from './account'

const TEXTS = {
  invalid: 'This link is invalid.',
  notFound:
    'Sorry, this account link could not be found. It may have been turned off. Please contact the business that sent it.',
}

/** All that a business and one of its customers have with each other. */
export async function openAccount(): Promise<void> {
  // Listens before anything is drawn, so a logo that fails to load is caught.
  hideBrokenImages(content)
  const opened = await openLink<Account>(TEXTS, (client, tok) => client.rpc('customer_account_public', { tok }))
  if (!opened) return
  wear(opened.found.company ?? {})
  draw(content, accountView(opened.found))
  content.addEventListener('click', ({ target }) => (target as Element).closest('[data-print]') && window.print())
}
