import { logAudit } from '../business/audit'
import { languageOf } from '../business/messages'
import { supa } from '../core/client'
import { openDialog } from '../core/dialog'
import { writeFor } from '../core/format'
import { type Markup, safe } from '../core/html'
import { getLang } from '../core/language'
import { WF } from '../core/namespace'
import { toast } from '../core/toast'
import { openPaper } from './paper'
import styles from './record.css?inline'

/** The record that is printed, for the audit trail. */
export interface Printed {
  module?: string | null
  id?: string | null
  label?: string | null
}

/** What a paper is called: whose it is, what it is, and perhaps of what, as people wrote that. */
type Title = string | readonly [whose: string, kind: string, of: string | null | undefined]

/** Shows a record's document in a window of its own, in the words of the business's industry. Its reader prints it. */
export function printDocument(title: Title, body: string | Markup, printed?: Printed): void {
  void show(title, body, getLang(), printed)
}

/** The same for a customer, a supplier or a worker, whose amounts, hours and days follow its language, too. */
export async function printForOthers(title: Title, write: () => Markup, printed?: Printed): Promise<void> {
  const language = await languageForOthers()
  await show(title, writeFor(language, write), language, printed)
}

/** The language of such papers: that of the office only if others are written to in it. */
export async function languageForOthers(): Promise<string> {
  const language = getLang()
  // Crews print what is theirs.
  const isRead = language === 'en' || WF.worker || (await languageOf('')) === language
  return isRead ? language : 'en'
}

async function show(title: Title, body: string | Markup, language: string, printed?: Printed): Promise<void> {
  const name = await titleOf(title)
  if (printed?.id) logAudit(printed.module || 'document', 'printed', printed.id, printed.label || name)
  const content = `${WF._termHtml?.(body) ?? body}<p class="noprint print"><button type="button"><i data-ic=print></i>Print</button></p>`
  const paper = {
    title: (await titleOf(title, language)).replace(/[<>]/g, '') || 'Document',
    language,
    styles,
    body: safe(await wordedIn(language, content)),
    width: 880,
    height: 1000,
  }
  if (openPaper(paper)) return
  if (navigator.userActivation?.isActive) return void toast(BLOCKED)
  await openAtPress(paper)
}

const wordedIn = async (language: string, text: string) =>
  (language !== 'en' && (await WF.inLanguage?.(language, text))) || text

async function titleOf(title: Title, language = 'en'): Promise<string> {
  // Before a dash stands whose document it is.
  const parts = typeof title === 'string' ? /^(?:(.*) — )?(.*)$/s.exec(title)!.slice(1) : title
  const [whose, kind = '', of] = parts
  const said = await wordedIn(language, WF._termText?.(kind) ?? kind)
  return [whose, [said, of].filter(Boolean).join(' ')].filter(Boolean).join(' — ')
}

const BLOCKED = 'Allow pop-ups to print this document.'

/** Browsers open windows for a few seconds after a press. When the signal is poor, the document takes longer. */
async function openAtPress(paper: Parameters<typeof openPaper>[0]): Promise<void> {
  const { title } = paper
  await openDialog({
    title: 'Your document is ready',
    note: title,
    okText: 'Open document',
    save: async () => !openPaper(paper) && BLOCKED,
  })
}

const ONE_HOUR = 3600
/** A mail's reader may look at its photos weeks later. */
export const PHOTOS_OF_MAILS = 90 * 24 * ONE_HOUR

/** Addresses, good for so many seconds, of photos of the work. Those that can't be had are left out. */
export async function signedPhotos(
  paths: (string | null | undefined)[] | null | undefined,
  seconds = ONE_HOUR,
): Promise<string[]> {
  const bucket = supa.storage.from('project-docs')
  const signed = await Promise.all(
    (paths ?? []).map(
      async (path) => path && (await bucket.createSignedUrl(path, seconds).catch(() => null))?.data?.signedUrl,
    ),
  )
  return signed.filter((address) => Boolean(address)) as string[]
}
