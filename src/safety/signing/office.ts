/*
 * Shows the office who has signed a paper and who worked that day without signing. The dialog
 * opens at once with the paper's text, while signatures and shifts are read together. Names are
 * then gathered for everybody in either list, and only after that are the signatures drawn and the
 * record made available to print. `byPaper` stands apart and sorts signatures already read under
 * their papers.
 */
import { namesOf } from '../../business/people/names'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { fmtDate, readDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { showModal } from '../../core/modal'
import { pageAll } from '../../core/reading'
import { type Firm, nameIn } from '../hub/firm'
import { type Ack, KINDS, type Kind, readSignatures } from './papers'

/** The signatures under a paper, for the office. */
export interface Signatures {
  kind: Kind
  id: string
  title: string
  line: Markup
  sections: [heading: string, text: string | null | undefined][]
  more?: Markup | false
  /** Whether the paper asks for protective equipment. */
  ppe: boolean
  /** The day it was for, and the job: who worked there should have signed. */
  day: string | null
  job: string | null
  /**
   * Gets the signatures and names that the dialog has already loaded, so the record shows the same
   * people.
   */
  print: (acks: Ack[], names: Map<string, string>) => unknown
}

/** Signatures by the paper that they belong to. */
export function byPaper(kind: Kind, acks: Ack[]): Map<string, Ack[]> {
  // The column that points to the paper differs by kind, so the acks have to be of the kind passed
  // in. Those under one paper keep their order, and a paper without any has no entry in the map.
  const { column } = KINDS[kind]
  const papers = new Map<string, Ack[]>()
  for (const ack of acks) {
    const own = papers.get(ack[column]!)
    if (own) own.push(ack)
    else papers.set(ack[column]!, [ack])
  }
  return papers
}

/** Shows who signed, what they drew, and who worked without having signed. */
export async function showSignatures(paper: Signatures, firm: Firm, business: string): Promise<void> {
  const { title, line, sections, more, ppe } = paper
  // Opened before anything is read, with a placeholder for the signatures and the print button
  // disabled. Sections without text are left out, heading included.
  const dialog = showModal(html`<section class="dlg wide">
    <h2>${pictured(title)}</h2>
    <p class="note">${line}</p>
    <section class="paper">${sections.map(([heading, text]) => text && html`<h4>${heading}</h4><p>${text}</p>`)}${more}</section>
    <section aria-busy="true"><span class="sk"></span></section>
    <footer><button type="button" class="btn quiet" data-cancel>Close</button><button type="button" class="btn" data-print disabled>${pictured('📄 Open record')}</button></footer>
  </section>`)
  const place = dialog.querySelector('[aria-busy]')!
  const button = dialog.querySelector<HTMLButtonElement>('[data-print]')!
  try {
    const [acks, workers] = await Promise.all([readSignatures(paper.kind, paper.id), readWorkers(paper, business)])
    const people = [...acks.map(({ worker }) => worker), ...workers]
    // Asks only for people whom `firm` doesn't already hold. Somebody who both signed and worked
    // is in `people` twice, which the map below reduces to one entry.
    const left = await namesOf(people.filter((worker) => !firm.people.has(worker)))
    const names = new Map(people.map((worker) => [worker, left.get(worker) ?? nameIn(firm, worker)]))
    draw(place, signaturesMarkup(acks, workers, names, ppe))
    // Enabled only here, since printing needs both the signatures and the names. After a failed
    // read it stays disabled.
    button.disabled = false
    button.addEventListener('click', () => busy(button, () => paper.print(acks, names)))
  } catch (error) {
    console.warn(error)
    draw(place, html`<p class="msg err">The signatures could not be loaded. Close this and try again.</p>`)
  } finally {
    // Runs after success and failure alike, so the section doesn't stay marked as loading under an
    // error message.
    place.ariaBusy = null
  }
}

function signaturesMarkup(acks: Ack[], workers: string[], names: Map<string, string>, ppe: boolean): Markup {
  const signed = acks.filter(({ signed_at }) => signed_at)
  const read = acks.filter(({ signed_at, read_at }) => read_at && !signed_at)
  const known = new Set(signed.map(({ worker }) => worker))
  // Signing is what counts here, not reading. If A and B worked and only A signed, B is left, and
  // if B has read the paper, B is named in both notes below.
  const unsigned = workers.filter((worker) => !known.has(worker))
  const named = (people: string[]) => people.map((worker) => names.get(worker)).join(', ')
  return html`<h3>Signatures (${signed.length})</h3>
    ${
      signed.length
        ? html`<ul class="signatures">${signed.map(
            ({ worker, signed_at, signature, ppe_confirmed }) => html`<li>
              ${signature ? html`<img src="${signature}" alt="Signature of ${names.get(worker)}">` : '(signed — no drawing)'}<b data-no-tr>${names.get(worker)}</b>
              <small>Signed ${fmtDate(signed_at)}${ppe && html` · <span class="${ppe_confirmed ? 'ok-text' : 'late'}">${ppe_confirmed ? 'PPE ✓' : 'PPE not confirmed'}</span>`}</small></li>`,
          )}</ul>`
        : html`<p>No signatures yet.</p>`
    }
    ${read.length > 0 && html`<p class="note">Read but not yet signed: ${named(read.map(({ worker }) => worker))}</p>`}
    ${unsigned.length > 0 && html`<p class="msg warn">Worked that day without signing: ${named(unsigned)}</p>`}`
}

/** Who clocked in on the day that a paper is for, on its job if it has one. */
async function readWorkers({ day, job }: Signatures, business: string): Promise<string[]> {
  // A paper without a day can't say who should have signed, so nobody is reported.
  const from = readDate(day)
  if (!from) return []
  // Midnight of the next calendar day, which also holds at the end of a month and on days that
  // aren't 24 hours long. The range takes in its start but not its end, so a shift begun exactly
  // at midnight belongs to one day only.
  const to = new Date(from.getFullYear(), from.getMonth(), from.getDate() + 1)
  const shifts = await pageAll<{ worker: string }>((first, last) => {
    const read = supa
      .from('time_entries')
      .select('worker')
      .eq('employer', business)
      .gte('clock_in', from.toISOString())
      .lt('clock_in', to.toISOString())
    // Without a job, shifts anywhere in the firm count. The order by `id` keeps the pages from
    // overlapping.
    return (job ? read.eq('job_id', job) : read).order('id').range(first, last)
  })
  // Somebody who clocked in several times that day is listed once.
  return [...new Set(shifts.map(({ worker }) => worker))]
}
