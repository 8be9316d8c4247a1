import {
  type Part,
  partMarkup,
  type Signature,
  saveSignature,
  signatureMarkup,
  wireSignature,
} from '../../business/signing'
import { busy } from '../../core/busy'
import { draw, html } from '../../core/html'
import { pictured } from '../../core/label'
import { showModal } from '../../core/modal'
import { $, say } from '../../core/page'
import { crew } from '../context'

/** What the crew reads and signs before work. */
export interface Paper extends Pick<Signature, 'table' | 'column' | 'id'> {
  kind: string
  title: string
  parts: Part[]
  /** Protective equipment that whoever signs has to have. */
  ppe: string[]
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
      <section class="paper"><h3 data-no-tr>${title}</h3>${parts.map(partMarkup)}</section>
      ${signatureMarkup(ppe)}
      <p class="msg" id="paper-msg" role="status"></p>
      <footer><button type="button" class="btn quiet dlg-cancel">Cancel</button>
      <button type="button" class="btn" id="paper-sign">Sign off</button></footer>
    </section>`,
  )
  showModal($<HTMLDialogElement>('paper-modal')!)
  wireSignature()
}

/** Answers whether the paper is signed now. */
export async function signPaper(): Promise<boolean> {
  const signed = await busy($('paper-sign'), async () => {
    const signer = { worker: crew.user.id, employer: crew.profile.employer }
    const fault = paper && (await saveSignature({ ...paper, ...signer }))
    say('paper-msg', fault ?? '', 'err')
    if (!fault) $<HTMLDialogElement>('paper-modal')!.close()
    return !fault
  })
  return signed ?? false
}
