import { draw, html } from '../core/html'
import { $ } from '../core/page'
import { type Answer, connect, type PlainClient } from '../core/plain-client'

/** What a page says while it can't show what its link stands for. */
export interface LinkTexts {
  invalid: string
  notFound: string
}

/** Where the page's content stands. */
export const content = $('content')!

/** The link that the page was opened by. Nobody is signed in: its token is all that the backend asks for. */
export const link = new URLSearchParams(window.location.search)

/** Reads what the link stands for. Without a token, a connection or an answer the page says so, and null comes back. */
export async function openLink<Found>(
  texts: LinkTexts,
  read: (client: PlainClient, token: string) => Promise<Answer<unknown>>,
  parameter = 't',
): Promise<{ client: PlainClient; token: string; found: Found } | null> {
  const token = link.get(parameter)
  if (!token) return showNotice(texts.invalid)
  const client = connect(window.WRENFOLD_CONFIG ?? {})
  if (!client) return null
  const { data, error, status } = await read(client, token)
  // Nobody answered, or a server that is down for a moment: the link may well be fine.
  if (error || !data) return showNotice(texts.notFound, { again: error !== null && (!status || status >= 500) })
  return { client, token, found: data as Found }
}

export function showNotice(text: string, { again = false } = {}): null {
  draw(
    content,
    html`<section class="panel notice">
      <p>${text}</p>
      ${again && html`<p class="muted">There may also be no connection right now.</p><button type="button" class="btn">Try again</button>`}
    </section>`,
  )
  content.querySelector('button')?.addEventListener('click', () => window.location.reload())
  return null
}
