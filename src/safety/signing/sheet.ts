/*
 * Draws one paper into the shared dialog and takes the person through its steps: marking it as
 * read, signing, printing and, for a lead, submitting. `layOpen` asks its caller for the current
 * `Sheet`, draws it and hands a click on a `data-step` button to the entry of that name in
 * `STEPS`. When a step answers null, the caller's `reload` runs and the dialog is drawn again from
 * a fresh `Sheet`; other answers only go to the message line. Signature images are drawn hidden
 * and filled in afterwards.
 */
import { type Part, partMarkup, saveSignature, showPad, signatureMarkup, wireSignature } from '../../business/signing'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { draw, html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { showModal } from '../../core/modal'
import { WF } from '../../core/namespace'
import { $, say } from '../../core/page'
import { rightNow } from '../../core/right-time'
import { qUpsert } from '../../core/sync/write'
import { toast } from '../../core/toast'
import { type Ack, KINDS, type Kind, keepAck, readSignatures } from './papers'
import { standingOf, unsignedOf } from './standing'

/** A paper as it lies open before a crew member. */
export interface Sheet {
  kind: Kind
  id: string
  employer: string
  title: string
  /** What it is called where it is asked about. */
  name: string
  /** Day, presenter, place. */
  line: string
  parts: Part[]
  /** What stands below the parts: the place on a map. */
  more?: Markup | false
  note: string
  ppe: string[]
  /**
   * One worker can have several entries, say one for reading and one for signing; `standingOf`
   * takes the furthest.
   */
  acks: Ack[]
  /** For whoever leads it: who has to sign, or null when that isn't known. */
  signers?: string[] | null
  nameOf: (worker: string) => string
  submitted: boolean
  words: { read: string; submit: string }
  /**
   * Without it no print button is drawn. What it returns is ignored, and a failure becomes a
   * message in the sheet.
   */
  print?: () => unknown
}

/** Lays a paper open to be read, signed and, by its lead, submitted. `sheet` tells how it stands, `reload` reads that anew. */
export function layOpen(sheet: () => Sheet | undefined, reload: () => Promise<void>): void {
  const dialog = $<HTMLDialogElement>('paper-modal')!
  const show = () => {
    const shown = sheet()
    // After a reload the paper can be gone from the caller's data; then there is nothing left to
    // show.
    if (!shown) return dialog.close()
    draw(dialog, markup(shown))
    showModal(dialog)
    wireSignature()
    if (shown.acks.some(({ signed_at }) => signed_at)) void showSignatures(dialog, shown)
    // The dialog stays for every paper, so a listener on it would pile up with each `show` and run
    // one step several times.
    dialog.firstElementChild!.addEventListener('click', ({ target }) => {
      const button = (target as Element).closest<HTMLElement>('[data-step]')
      if (button) void busy(button, () => take(button.dataset.step as keyof typeof STEPS, shown))
    })
  }
  const take = async (step: keyof typeof STEPS, shown: Sheet) => {
    const fault = await STEPS[step](shown)
    // An empty answer ends here too: it replaces an older message and leaves the sheet as it was
    // drawn.
    if (fault !== null) return say('paper-msg', fault, 'err')
    await reload()
    // The person may have closed the dialog during the reload, and `show` would open it again.
    if (!dialog.open) return
    show()
    // The pad is in the markup only once the paper counts as read, so this has to follow `show`.
    if (step === 'read') showPad()
  }
  show()
}

/** Each answers what went wrong, nothing when the person thought better of it, or null when it is done. */
const STEPS = {
  async read({ kind, id, employer }: Sheet): Promise<string | null> {
    const { signed, column } = KINDS[kind]
    const ack = { [column]: id, worker: WF.worker!.user.id, read_at: rightNow().toISOString() }
    // Paper and worker together are the conflict key, so marking twice updates one row. `employer`
    // goes to the table but not into the entry for `keepAck`.
    const { error } = await qUpsert(signed, { ...ack, employer }, `${column},worker`)
    if (error) return `Couldn't save: ${explain(error.message)}`
    await keepAck(kind, ack)
    return null
  },
  async sign({ kind, id, employer }: Sheet): Promise<string | null> {
    const { signed: table, column } = KINDS[kind]
    const worker = WF.worker!.user.id
    const fault = await saveSignature({ table, column, id, worker, employer })
    // This entry has no `read_at`; `standingOf` looks for `signed_at` first, so it counts as
    // signed all the same.
    if (fault === null) await keepAck(kind, { [column]: id, worker, signed_at: rightNow().toISOString() })
    return fault
  },
  async submit({ kind, id, words, name }: Sheet): Promise<string | null> {
    if (!(await openDialog({ title: words.submit, note: name, okText: 'Continue' }))) return ''
    const change = { status: 'submitted', submitted_at: rightNow().toISOString(), submitted_by: WF.worker!.user.id }
    // Where access rules hide the row, the update changes nothing and reports no error. Asking for
    // the ids back shows it: an empty list means that nothing was submitted.
    const { data, error } = await supa.from(KINDS[kind].table).update(change).eq('id', id).select('id')
    if (error) return `Couldn't submit: ${explain(error.message)}`
    if (!data.length) return "Couldn't submit: only who leads the job can do that."
    toast('Submitted to the office ✓')
    return null
  },
  // Answers '' on success, since printing changes nothing about the paper; null would reload and
  // redraw it.
  async print({ print }: Sheet): Promise<string> {
    try {
      await print!()
      return ''
    } catch {
      return "Couldn't build the record."
    }
  },
}

function markup(sheet: Sheet): Markup {
  const { title, line, parts, more, note, signers, print } = sheet
  return html`<section class="dlg">
    <h2 id="paper-kind">${pictured(title)}</h2>
    ${line && html`<p class="note">${line}</p>`}
    <section class="paper">${parts.map(partMarkup)}${more}</section>
    <p class="note">${note}</p>
    ${signers && signaturesMarkup(sheet, signers)}
    ${print && html`<button type="button" class="btn quiet" data-step="print">${pictured('🖨 Save / print this record')}</button>`}
    ${ownMarkup(sheet)}
    ${signers !== undefined && submissionMarkup(sheet, signers)}
    <p class="msg" id="paper-msg" role="status"></p>
    <footer><button type="button" class="btn quiet" data-cancel>Close</button>${stepButton(sheet)}</footer>
  </section>`
}

/**
 * Goes by who has to sign, not by the entries, so that people without an entry appear as pending.
 * Only the signed get an image, which `place` finds by the worker's id.
 */
function signaturesMarkup({ acks, nameOf }: Sheet, signers: string[]): Markup {
  return html`<section><h3>Crew signatures</h3><ul class="signatures">${signers.map((worker) => {
    const signed = standingOf(acks, worker) === 'signed'
    return html`<li>${signed && html`<img data-signature="${worker}" alt="" hidden>`}<b data-no-tr>${nameOf(worker)}</b>
      <span class="pill ${signed ? 'paid' : 'unpaid'}">${signed ? 'signed' : 'pending'}</span></li>`
  })}</ul></section>`
}

function ownMarkup({ acks, ppe }: Sheet): Markup {
  const me = WF.worker!.user.id
  const standing = standingOf(acks, me)
  if (standing === 'new') return html``
  if (standing === 'signed') {
    return html`<div><p class="msg ok">✓ You have read and signed this</p>
      <figure class="signature" hidden><figcaption>Your signature:</figcaption><img data-signature="${me}" alt="Your signature" hidden></figure></div>`
  }
  // Reached only when the paper is read but not signed. The PPE is mentioned only if the paper
  // lists some.
  const first = ppe.length ? 'Confirm your PPE, then draw' : 'Draw'
  return html`<p>✓ You marked this as read. ${first} your signature below and tap Sign off.</p>${signatureMarkup(ppe)}`
}

/** The one thing that comes next for the person. */
function stepButton({ acks, words }: Sheet): Markup {
  const standing = standingOf(acks, WF.worker!.user.id)
  if (standing === 'signed') return html``
  return standing === 'read'
    ? html`<button type="button" class="btn" data-step="sign">Sign off</button>`
    : html`<button type="button" class="btn" data-step="read">${words.read}</button>`
}

/**
 * Null for `signers` means the crew is unknown, so no button is offered. With five signers and two
 * of them missing it shows "3 / 5 signed" and a disabled "Needs 2 more signatures"; the submit
 * button comes at zero missing.
 */
function submissionMarkup({ submitted, acks }: Sheet, signers: string[] | null): Markup {
  if (submitted) return html`<p class="msg ok">✓ Submitted to office</p>`
  if (!signers)
    return html`<p class="msg warn">Who has to sign could not be loaded, so this can't be submitted now.</p>`
  const missing = unsignedOf(signers, acks).length
  const button = missing
    ? html`<button type="button" class="btn quiet" disabled>Needs ${missing} more signature${missing > 1 && 's'}</button>`
    : html`<button type="button" class="btn" data-step="submit">Submit to office</button>`
  return html`<div class="submission"><span>${signers.length - missing} / ${signers.length} signed (incl. you)</span>${button}</div>`
}

/** They come when there is signal; what waits on the phone is there at once. */
async function showSignatures(dialog: HTMLElement, { kind, id, acks }: Sheet): Promise<void> {
  place(dialog, acks)
  // A failed read counts as an empty list, which leaves the images from the first round in place.
  place(dialog, await readSignatures(kind, id).catch(() => []))
}

function place(dialog: HTMLElement, acks: Ack[]): void {
  for (const { worker, signature } of acks) {
    if (!signature) continue
    // A lead's own signature can stand twice, in the crew list and under the own confirmation.
    // Only the second is in a figure, whose caption is revealed with it.
    for (const image of dialog.querySelectorAll<HTMLImageElement>(`[data-signature="${worker}"]`)) {
      image.src = signature
      image.hidden = false
      const figure = image.closest('figure')
      if (figure) figure.hidden = false
    }
  }
}
