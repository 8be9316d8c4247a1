import { logAudit } from '../business/audit'
import { supa } from '../core/client'
import { openDialog } from '../core/dialog'
import { html, type Markup, safe } from '../core/html'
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
  const name = titleOf(title)
  const content = WF._termHtml?.(body) ?? String(body)
  if (printed?.id) logAudit(printed.module || 'document', 'printed', printed.id, printed.label || name)
  const paper = {
    title: name.replace(/[<>]/g, '') || 'Document',
    styles,
    body: html`${safe(content)}<p class="noprint print"><button type="button"><i data-ic=print></i>Print</button></p>`,
    width: 880,
    height: 1000,
  }
  if (openPaper(paper)) return
  if (navigator.userActivation?.isActive) return void toast(BLOCKED)
  void openAtPress(paper)
}

function titleOf(title: Title): string {
  const inTrade = (kind: string) => WF._termText?.(kind) ?? kind
  // Before a dash stands whose document it is.
  if (typeof title === 'string' || !title) return (title ?? '').replace(/[^—]+$/, inTrade)
  const [whose, kind, of] = title
  return `${whose} — ${[inTrade(kind), of].filter(Boolean).join(' ')}`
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
