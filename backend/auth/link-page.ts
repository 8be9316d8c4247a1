/*
 * Builds the page shown for a mailed link, with wording picked by the link's purpose. Showing it
 * changes nothing; the link takes effect when the button posts, so a mail scanner that merely
 * opens the address doesn't use it up.
 */
import { html } from '../../src/core/html'
import { notePage } from '../providers/page'
import type { Link, Purpose } from './links'

/**
 * Leaving out "code" lets the record below demand a text for every other purpose: a new one won't
 * compile until it has its page.
 */
type Mailed = Exclude<Purpose, 'code'>

/** What the page behind each mailed link says, and its button. */
const PAGES: Record<Mailed, { title: string; text: string; button: string }> = {
  signup: {
    title: 'Confirm your email',
    text: 'One press, and you can start using Wrenfold.',
    button: 'Confirm my email',
  },
  invite: {
    title: 'Your account is ready',
    text: 'Choose a password and you’re in.',
    button: 'Choose my password',
  },
  recovery: {
    title: 'Forgot your password?',
    text: 'Choose a new one. The one you had works until then.',
    button: 'Choose a new password',
  },
  email_change: {
    title: 'Confirm your new email',
    text: 'From then on you sign in to Wrenfold with it.',
    button: 'Confirm my new email',
  },
  undo: {
    title: 'Take your account back',
    text: 'Every device is signed out, and the password stops working. Then you choose a new one.',
    button: 'Take my account back',
  },
}

/** The page that a mailed link opens. It posts to its own address. */
export function linkPage({ purpose, email }: Link): Response {
  // The cast hides "code" from the compiler. A link of that purpose has no entry, and
  // destructuring it would throw.
  const { title, text, button } = PAGES[purpose as Mailed]
  return notePage(
    title,
    html`<p>${text}</p>
      ${purpose === 'undo' && html`<p>You sign in with <b>${email}</b> again.</p>`}
      <form method="post"><button class="btn full">${button}</button></form>`,
  )
}
