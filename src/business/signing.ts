import { attachSigPad } from '../core/device/signature'
import { explain } from '../core/failure'
import { html, type Markup } from '../core/html'
import { $, say } from '../core/page'
import { rightNow } from '../core/right-time'
import { qUpsert } from '../core/sync/write'
import type { Database } from '../core/tables'

type Tables = Database['public']['Tables']

/** A part of what the crew reads before work. */
export interface Part {
  heading: string
  text?: string | null
  list?: string[] | null
}

/** Whose name goes under which paper. */
export interface Signature {
  table: 'safety_ack' | 'flha_ack'
  /** The column that names the paper. */
  column: 'safety_item' | 'flha_id'
  id: string
  worker: string
  employer: string | null | undefined
}

export function talkParts(talk: Pick<Tables['safety_items']['Row'], 'hazards' | 'body' | 'ppe' | 'actions'>): Part[] {
  return [
    { heading: 'Hazards identified:', text: talk.hazards },
    { heading: 'Key points / discussion:', text: talk.body },
    { heading: 'PPE required:', list: talk.ppe },
    { heading: 'Corrective actions:', text: talk.actions },
  ]
}

/** `hazards`: their names, as the industry calls them. */
export function assessmentParts(hazards: string[], controls: string | null): Part[] {
  return [
    { heading: 'Hazards identified on site:', list: hazards, text: 'No major hazards flagged' },
    { heading: 'Control measures / action taken:', text: controls },
  ]
}

export function partMarkup({ heading, text, list }: Part): Markup {
  if (list?.length) {
    return html`<h4>${heading}</h4><p>${list.map((entry) => html`<span class="pill draft">${entry}</span> `)}</p>`
  }
  return html`${text && html`<h4>${heading}</h4><p>${text}</p>`}`
}

/** What somebody confirms and where they sign. It lies in the page's dialog for papers, which has the line `paper-msg`. */
export function signatureMarkup(ppe: string[]): Markup {
  return html`${ppe.length > 0 && html`<div class="ticks"><label class="tick"><input type="checkbox" id="paper-ppe"> <span>I confirm I have the required PPE on site: ${ppe.join(', ')}</span></label></div>`}
    <div class="field"><b>Your signature</b>
      <canvas id="paper-pad" role="img" aria-label="Your signature"></canvas>
      <button type="button" class="mini" id="paper-clear">Clear</button></div>`
}

/** To be called once the dialog shows: the pad is as wide as it is on the screen. */
export function wireSignature(): void {
  attachSigPad($<HTMLCanvasElement>('paper-pad'), $('paper-clear'))
  // What was missing lies over the place where it is put right. It goes once the finger is up, so that nothing moves below it.
  for (const id of ['paper-ppe', 'paper-pad']) $(id)?.addEventListener('click', () => say('paper-msg'))
}

/** On a phone the box may lie below the buttons that need it. */
export function showPad(): void {
  $('paper-clear')?.scrollIntoView({ block: 'center' })
}

/** Puts what was drawn under the paper, without signal too. Answers what is wrong. */
export async function saveSignature({ table, column, id, worker, employer }: Signature): Promise<string | null> {
  const pad = $<HTMLCanvasElement>('paper-pad')!
  const ppe = $<HTMLInputElement>('paper-ppe')
  if (ppe && !ppe.checked) {
    ppe.scrollIntoView({ block: 'center' })
    return 'Please confirm you have the required PPE before signing.'
  }
  if (!pad._drawn) {
    showPad()
    return 'Please draw your signature in the box first.'
  }
  say('paper-msg', 'Saving…')
  const { error } = await qUpsert(
    table,
    {
      [column]: id,
      worker,
      employer,
      signed_at: rightNow().toISOString(),
      signature: pad.toDataURL('image/png'),
      ...(table === 'safety_ack' && { ppe_confirmed: true }),
    },
    `${column},worker`,
  )
  return error && `Couldn't sign: ${explain(error.message)}`
}
