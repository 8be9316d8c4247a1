/*
 * Shows where the check of a firm's papers stands and takes the papers in. `startVerification` has
 * to come first, as it sets `me`, which both the status query and the uploads use. `showStatus`
 * derives the panel, the form and the menu's badge from one status, and `submit` runs it again
 * after a successful sending.
 */
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { draw, html, type Markup } from '../../core/html'
import { $, say } from '../../core/page'
import { onSubmit } from '../../core/submit'
import { keepUpToDate } from '../../core/up-to-date'
import { storePaper } from '../papers'

/** The papers that a firm sends, by the key that their files are stored under. */
const PAPERS = [
  ['biz', 'ag-k-biz'],
  ['proof', 'ag-k-proof'],
  ['ownerid', 'ag-k-id'],
  ['ownerphoto', 'ag-k-photo'],
] as const

let me = ''

/** Where the review of the firm's papers stands, and the way to send them. */
export function startVerification(user: string): void {
  me = user
  onSubmit('ag-kyc-form', submit)
  // The menu says how it stands, too.
  keepUpToDate({ place: () => $('view-verify'), counted: true, again: showStatus })
  void showStatus()
}

async function showStatus(): Promise<void> {
  const { data, error } = await supa
    .from('agency_accounts')
    .select('kyc_status, kyc_notes')
    .eq('user_id', me)
    .maybeSingle()
  const panel = $('ag-kyc-status')!
  if (error) {
    panel.hidden = false
    return draw(panel, html`<p class="msg err">Your status could not be loaded. Reload to try again.</p>`)
  }
  const status = data?.kyc_status
  // A firm without a row or with a status not listed in `SAID` gets no text. The panel is then
  // hidden, while the form is open and the badge shows "!".
  const said = SAID[status ?? '']?.(data?.kyc_notes ?? '')
  panel.hidden = !said
  panel.dataset.review = status
  if (said) draw(panel, said)
  // Papers can be sent in every state but these two, so after a rejection the form is there again.
  const isOpen = status !== 'verified' && status !== 'submitted'
  $('ag-kyc-formwrap')!.hidden = !isOpen
  const badge = $('ag-kyc-badge')!
  badge.textContent = isOpen ? '!' : status === 'submitted' ? '•' : ''
  badge.hidden = !badge.textContent
}

const SAID: Record<string, (notes: string) => Markup> = {
  verified: () => html`<p><i data-ic="check"></i> <b>Your business is verified.</b></p>`,
  submitted: () =>
    html`<p><i data-ic="clock"></i> <b>Your documents are under review.</b> We'll notify you once you're verified.</p>`,
  // A full stop at the end of the notes is cut off because the sentence brings its own.
  rejected: (notes) =>
    html`<p><i data-ic="warn"></i> <b>Your verification didn't pass${notes && `: ${notes.replace(/\.$/, '')}`}.</b> Please re-submit below.</p>`,
}

async function submit(): Promise<void> {
  const files = PAPERS.map(([key, field]) => ({ key, file: $<HTMLInputElement>(field)!.files?.[0] }))
  if (files.some(({ file }) => !file)) return say('ag-kyc-msg', 'Please attach all four documents.', 'err')
  say('ag-kyc-msg', 'Uploading your documents…')
  try {
    const paths: string[] = []
    // One upload after another, so that the paths come in the order of `PAPERS`. They are told
    // apart by position alone below: changing that order would hand a paper over as another one.
    for (const { key, file } of files) paths.push(await storePaper('agency-docs', me, key, file!))
    const [p_biz, p_proof, p_owner_id, p_owner_photo] = paths as [string, string, string, string]
    const { error } = await supa.rpc('submit_agency_kyc', { p_biz, p_proof, p_owner_id, p_owner_photo })
    // Thrown so that a refused submission is reported in the same way as a failed upload.
    if (error) throw error
    say('ag-kyc-msg', '✓ Submitted — your business is now under review.', 'ok')
    await showStatus()
  } catch (error) {
    say('ag-kyc-msg', `Couldn't submit: ${explain((error as Error).message)}`, 'err')
  }
}
