import { html } from '../../src/core/html'
import type { Context } from '../context'
import { notePage } from '../providers/page'
import { makeToken, readToken } from '../tokens'
import type { ServerFunction } from './function'

// What people can do from a mail without signing in. Programs that check mails open every link, so each leads to a page,
// and its button does it.
const DEEDS = {
  confirm: {
    title: 'Confirm your email',
    text: 'Then we know that our answer to your application reaches you.',
    button: 'Confirm my email',
    done: 'Thank you. We will write to you here about your application.',
    write: 'update affiliate_applications set email_confirmed = true where id = $1',
  },
  decline: {
    title: 'No more partner news?',
    text: 'We will stop sending our news to partners by email. You still find them on your dashboard, and what concerns your own account still comes.',
    button: 'Stop sending me news',
    done: 'Done. You won’t get our news by email any more.',
    write: 'update affiliate_profiles set takes_news = false where user_id = $1',
  },
}

type Deed = keyof typeof DEEDS

/** The address for a mail: what its button does, and for which application or partner. */
export function linkFor({ origin, secret }: Context, deed: Deed, id: string): string {
  return `${origin}/functions/v1/partner-link?${new URLSearchParams({ t: makeToken({ deed, id }, secret) })}`
}

export const partnerLink: ServerFunction = async ({ url, text, context }) => {
  const { deed, id } = readToken(url.searchParams.get('t') ?? '', context.secret) ?? {}
  if (typeof deed !== 'string' || !Object.hasOwn(DEEDS, deed)) {
    return notePage('This link is incomplete', html`<p>Open it from the email once more.</p>`, 400)
  }
  const { title, text: why, button, done, write } = DEEDS[deed as Deed]
  // The page posts to its own address.
  if (!text)
    return notePage(
      title,
      html`<p>${why}</p><form method="post"><button class="btn full" name="sure" value="1">${button}</button></form>`,
    )
  await context.database.query(write, [id])
  return notePage(title, html`<p>${done}</p>`)
}
