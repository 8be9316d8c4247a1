import { busy } from '../../core/busy'
import { attachSigPad } from '../../core/device/signature'
import { draw, html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { showModal } from '../../core/modal'
import { $, say } from '../../core/page'
import { qUpsert } from '../../core/sync/write'
import { crew } from '../context'

/** What the crew reads and signs before work. */
export interface Paper {
  kind: string
  title: string
  parts: { heading: string; text?: string | null; list?: string[] | null }[]
  /** Protective equipment that whoever signs has to have. */
  ppe: string[]
  table: 'safety_ack' | 'flha_ack'
  /** The column that names the paper. */
  column: 'safety_item' | 'flha_id'
  id: string
}

/** The paper that lies open. */
let paper: Paper | null = null

/** Lays a paper open to be signed; `why` tells what it keeps the person from. */
export function openPaper(next: Paper, why: string): void {
  paper = next
  const { kind, title, parts, ppe } = next
  draw(
    $('paper-modal'),
    html`<section class="dlg">
      <h2 id="paper-kind">${kind}</h2>
      <p class="note">${pictured(why)}</p>
      <section class="paper"><h3>${title}</h3>${parts.map(partMarkup)}</section>
      ${ppe.length > 0 && html`<div class="ticks"><label class="tick"><input type="checkbox" id="paper-ppe"> <span>I confirm I have the required PPE on site: ${ppe.join(', ')}</span></label></div>`}
      <div class="field"><b>Your signature</b>
        <canvas id="paper-pad" role="img" aria-label="Your signature"></canvas>
        <button type="button" class="mini" id="paper-clear">Clear</button></div>
      <p class="msg" id="paper-msg" role="status"></p>
      <footer><button type="button" class="btn quiet dlg-cancel">Cancel</button>
      <button type="button" class="btn" id="paper-sign">Sign off</button></footer>
    </section>`,
  )
  showModal($<HTMLDialogElement>('paper-modal')!)
  attachSigPad($<HTMLCanvasElement>('paper-pad'), $('paper-clear'))
  // What was missing lies over the place where it is put right. It goes once the finger is up, so that nothing moves below it.
  for (const id of ['paper-ppe', 'paper-pad']) $(id)?.addEventListener('click', () => say('paper-msg'))
}

function partMarkup({ heading, text, list }: Paper['parts'][number]): Markup {
  if (list?.length) {
    return html`<h4>${heading}</h4><p>${list.map((entry) => html`<span class="pill draft">${entry}</span> `)}</p>`
  }
  return html`${text && html`<h4>${heading}</h4><p>${text}</p>`}`
}

/** Answers whether the paper is signed now. */
export async function signPaper(): Promise<boolean> {
  const signed = await busy($('paper-sign'), async () => {
    const fault = paper && (await sign(paper))
    say('paper-msg', fault ?? '', 'err')
    if (!fault) $<HTMLDialogElement>('paper-modal')!.close()
    return !fault
  })
  return signed ?? false
}

/** Answers what is wrong. */
async function sign({ table, column, id }: Paper): Promise<string | null> {
  const pad = $<HTMLCanvasElement>('paper-pad')!
  const ppe = $<HTMLInputElement>('paper-ppe')
  if (ppe && !ppe.checked) return 'Please confirm you have the required PPE before signing.'
  if (!pad._drawn) return 'Please draw your signature in the box first.'
  say('paper-msg', 'Saving…')
  const now = new Date().toISOString()
  const { error } = await qUpsert(
    table,
    {
      [column]: id,
      worker: crew.user.id,
      employer: crew.profile.employer,
      read_at: now,
      signed_at: now,
      signature: pad.toDataURL('image/png'),
      ...(table === 'safety_ack' && { ppe_confirmed: true }),
    },
    `${column},worker`,
  )
  return error && `Couldn't sign: ${error.message}`
}
