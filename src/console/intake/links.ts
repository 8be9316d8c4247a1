/*
 * Fills in the two public links of a business, which share one key, and lets them be copied. The
 * key is read from the settings, or made and saved if there is none yet; only then are the links
 * written and the buttons enabled. Without a key the function stops, and the reason stands beside
 * the links.
 */
import { customerLink } from '../../business/share/link'
import { copyText } from '../../core/copy'
import { explain } from '../../core/failure'
import { $, randToken, say } from '../../core/page'
import { readSettings, saveSettings } from '../settings-row'

/**
 * Told by the id of the link's field, which is also what a copy button names in `data-copy`.
 */
const COPIED: Record<string, string> = {
  'qr-link': 'Link copied ✓ — share it or add it to your website.',
  'sr-link': 'Service-request link copied ✓',
}

/** Shows the links through which people ask a business for work. */
export async function showLinks(business: string): Promise<void> {
  answerLinks()
  const token = await tokenOf(business)
  if (!token) return
  // Makes the element ids: `qr-link` and `qr-open` for the quote page, `sr-link` and `sr-open` for
  // the request page.
  for (const [id, page] of [['qr', 'quote'] as const, ['sr', 'request'] as const]) {
    const link = customerLink(page, token)
    $<HTMLInputElement>(`${id}-link`)!.value = link
    $<HTMLAnchorElement>(`${id}-open`)!.href = link
  }
  for (const button of $('qr-links')!.querySelectorAll('button')) button.disabled = false
}

function answerLinks(): void {
  const links = $('qr-links')!
  // The links can be shown more than once, and a second listener would copy twice for one click.
  if (links.dataset.wired) return
  links.dataset.wired = '1'
  links.addEventListener('click', ({ target }) => {
    const link = (target as Element).closest<HTMLElement>('[data-copy]')?.dataset.copy
    if (link) copyLink(link)
  })
}

async function copyLink(id: string): Promise<void> {
  const input = $<HTMLInputElement>(id)!
  const line = input.parentElement!.querySelector('.msg')
  if (await copyText(input.value)) return say(line, COPIED[id], 'ok')
  // Where the clipboard can't be written, the text is left selected so that the keys named below
  // copy it.
  input.select()
  say(line, 'Press Ctrl+C to copy.')
}

/** The key of the links. It is made once: customers may have had it for years, so a failed read never leads to a new one. */
async function tokenOf(business: string): Promise<string | undefined> {
  const { data, error } = await readSettings(business)
  if (error) return refuse('Your request links could not be loaded. Reload to try again.')
  if (data?.intake_token) return data.intake_token
  const intake_token = randToken()
  const made = await saveSettings(business, { intake_token })
  // The new key is handed out only once it is stored: a link with an unsaved key would lead
  // nowhere.
  return made.error ? refuse(`Your request links could not be made: ${explain(made.error.message)}`) : intake_token
}

/**
 * Returns undefined so that a caller can show the reason and report a missing key in one step.
 */
function refuse(reason: string): undefined {
  say('qr-links-msg', reason, 'err')
}
