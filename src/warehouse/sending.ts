import { busy, isBusy } from '../core/busy'
import { put, textIn } from '../core/controls'
import { draftsOf } from '../core/drafts'
import { explain } from '../core/failure'
import { draw, html } from '../core/html'
import { pictured } from '../core/label'
import { type FormPage, formPage } from '../core/lists/form-page'
import { WF } from '../core/namespace'
import { hasGoodNumbers } from '../core/number-fields'
import { $, say } from '../core/page'
import type { Row } from '../core/sync/queue'
import { mergeQueuedAcks, readOrRecall } from '../core/sync/reads'
import { isOffline } from '../core/sync/replay'
import { qUpsert } from '../core/sync/write'
import { toast } from '../core/toast'
import { type Lines, typedIn } from './lines'

/** What the crew asks the office for: materials, or the billing of extra work. Their forms go by these letters. */
type Form = 'mo' | 'wo'
const SIGNS = { mo: '📦', wo: '🧾' }

/** The page that the form of a view becomes, with the way to it and back. */
export function orderForm(form: Form, label: string, open: () => void, send: () => unknown): FormPage {
  const page = formPage({ formId: `${form}-form`, label, backLabel: 'Back to list' })!
  page.addBtn.id = `${form}-new-btn`
  page.addBtn.addEventListener('click', () => open())
  $(`${form}-cancel`)!.addEventListener('click', page.close)
  // No button of the kind that Enter presses: it would send an order with its first line.
  $(`${form}-submit`)!.addEventListener('click', send)
  return page
}

interface Written {
  texts: Record<string, string>
  /** Field by field: drafts leave out what is called a cost, which the crew types itself. */
  lines: [name: string, text: string][][]
}

interface Kept {
  table: string
  called: string
  /** The fields beside the lines, by the end of their ids. */
  texts: string[]
  isNew(): boolean
  id(): string
  lines(): Lines<any>
  /** Empties the form for the order of this id. */
  begin(id: string): void
}

/** Keeps on the phone what is being written, and offers it again: the Back button leaves the app, and so may the camera. */
export function orderDrafts(form: Form, { table, called, texts, isNew, id, lines, begin }: Kept) {
  const drafts = draftsOf<Written>({
    prefix: form,
    table,
    called,
    business: () => WF.worker!.user.id,
    isNew,
    read: () => ({
      id: id(),
      data: {
        texts: Object.fromEntries(texts.map((name) => [name, textIn(`${form}-${name}`)])),
        lines: lines()
          .rows()
          .map((row) => Object.entries(typedIn(row))),
      },
    }),
    isMeaningful: (written) =>
      texts.some((name) => name !== 'project-sel' && written.texts[name]) ||
      written.lines.some(([first]) => first?.[1]),
    restore(copy) {
      begin(copy.id!)
      for (const name of texts) put(`${form}-${name}`, copy.data.texts[name])
      lines().fill(copy.data.lines.map((line) => Object.fromEntries(line)))
    },
  })
  drafts.watchDraft($(`${form}-form`)!)
  return drafts
}

/**
 * Offers the projects that are going on, the person's own first, and the one that an order is for, though it may have ended.
 * `none` comes before them where an order needs none.
 */
export function offerProjects(form: Form, chosen?: string | null, none?: string): void {
  const select = $<HTMLSelectElement>(`${form}-project-sel`)!
  const first = none ?? (WF.worker!.jobs.length ? undefined : '(no projects)')
  void WF.offerCrewJobs!(select, { none: first, chosen }).catch(console.warn)
  if (chosen) put(select.id, chosen)
}

/** Offers names that were used before; others can be typed. */
export function offerNames(list: string, names: (string | null | undefined)[]): void {
  const known = [...new Set(names.flatMap((name) => name?.trim() || []))].sort((one, other) => one.localeCompare(other))
  draw($(list), html`${known.map((name) => html`<option value="${name}"></option>`)}`)
}

/**
 * Sends what was filled in, or keeps it on the phone until there is signal, and says which of both. Answers whether it
 * is safe; what the office's system refuses stays in the form, with the reason.
 */
export async function sendOrder(
  form: Form,
  table: string,
  compose: () => Row | Promise<Row>,
  sent: string,
): Promise<boolean> {
  const button = $(`${form}-submit`)!
  const message = `${form}-msg`
  // A quantity that can't be read isn't left out: the office would order or bill one.
  if (isBusy(button) || !hasGoodNumbers($(`${form}-form`)!)) return false
  const saved = await busy(button, async () => {
    say(message, isOffline() ? "Saved — will sync when you're back online…" : 'Sending…')
    return qUpsert(table, await compose(), 'id')
  })
  if (!saved || saved.error) {
    const reason = `Couldn't send: ${explain(saved?.error?.message ?? '')}`
    say(message, reason, 'err')
    // Somebody may have gone back to the list, where they wouldn't hear of it.
    if (!$(message)!.checkVisibility()) toast(reason)
    return false
  }
  say(message, pictured(`${SIGNS[form]} ${saved.queued ? 'Saved — syncing when online ✓' : sent}`), 'ok')
  return true
}

/** The person's own orders: before those that the office has, those that still wait on this phone. */
export async function readOwn<Order extends { id: string; created_at?: string | null }>(
  table: string,
  person: string,
  read: () => Promise<Order[]>,
): Promise<Order[]> {
  const queued = await mergeQueuedAcks<Order>([], table)
  // An order that was changed before it could be sent waits more than once.
  const waiting = new Map(queued.map((order) => [order.id, order]))
  const sent = await readOrRecall(`${table}_${person}`, read).catch((error) => {
    if (waiting.size) return []
    throw error
  })
  const latest = [...waiting.values()].reverse().map((order) => ({ ...order, created_at: undefined }))
  return [...latest, ...sent.filter(({ id }) => !waiting.has(id))]
}

/** The phone has it, and the office doesn't yet. */
export const isWaiting = ({ created_at }: { created_at?: string | null }) => !created_at
