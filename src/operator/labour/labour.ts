/*
 * Shows what contractors answered about being short of hands, as a summary line above a searchable
 * table. One database call returns all the answers; `draw` counts the frequent gaps for the
 * summary and hands every row to the held table. Codes become words through `said`, which takes
 * them from the same `LABOUR_QUESTIONS` that define the fields of a `Signal`.
 */
import { LABOUR_QUESTIONS, type LabourQuestion } from '../../business/labour-gaps'
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { fmtDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { heldTable } from '../../core/lists/held'
import { $ } from '../../core/page'
import { view } from '../../core/view'
import { lazyView } from '../../core/views'

/**
 * Has one field for each question, holding the code of the chosen answer or null.
 */
interface Signal extends Record<LabourQuestion, string | null> {
  id: string
  answered_at: string | null
  business: string | null
  email: string | null
  trade: string | null
  notes: string | null
}

const answers = heldTable<Signal>({
  body: 'labour-signals-list',
  called: 'answers',
  columns: [
    { head: 'Answered', text: ({ answered_at }) => fmtDate(answered_at), as: 'date', sort: 'answered_at' },
    { head: 'Contractor', text: ({ business }) => business, cell: named, as: 'ac-title', sort: 'business' },
    { head: 'Last gap', text: (signal) => said(signal, 'last_gap') },
    { head: 'How often', text: (signal) => said(signal, 'gap_frequency') },
    { head: 'What it cost', text: (signal) => said(signal, 'gap_cost') },
    { head: 'Trade', text: ({ trade }) => trade, sort: 'trade' },
    { head: 'Notes', text: ({ notes }) => notes, cell: ({ notes }) => html`${notes}`, as: 'long' },
  ],
  search: 'Search answers — contractor, trade…',
  empty: 'No answers yet.',
})

/**
 * `read` leaves the reason here for `blank`, which draws it in place of the rows.
 */
let failure = ''

const signals = view<Signal[]>({
  id: 'view-labour',
  ofRecord: true,
  unread: 'The answers could not be loaded.',
  async read() {
    const { data, error } = await supa.rpc('admin_list_labour_signals')
    failure = explain(error?.message ?? '')
    if (error) throw new Error(failure)
    return data as unknown as Signal[]
  },
  draw(all) {
    // Counts just "weekly" and "monthly"; a null answer becomes empty text and so isn't counted,
    // though it stays in the total.
    const often = all.filter(({ gap_frequency }) => ['weekly', 'monthly'].includes(gap_frequency ?? '')).length
    // With 12 answers of which 5 are frequent, the share is 42%, rounded from 41.67. No answers
    // give an empty line, which also avoids dividing by zero.
    $('labour-signals-summary')!.textContent = all.length
      ? `${all.length} answered · ${often} report a gap most weeks or months (${Math.round((often / all.length) * 100)}%)`
      : ''
    answers.show(all)
  },
  // Spans 7 columns, as many as `answers` defines.
  blank: () => draw($('labour-signals-list'), html`<tr data-nohit><td colspan="7">Couldn't load: ${failure}</td></tr>`),
})

/** What contractors told of being short of hands. */
export function startLabour(): void {
  lazyView('labour-signals-list', () => signals.open(''))
}

/** A code of another release shows as it is. */
function said(signal: Signal, question: LabourQuestion): string | null {
  const code = signal[question]
  const labels: Record<string, string> = LABOUR_QUESTIONS[question].answers
  // A null answer stays null. `Object.hasOwn` accepts just the labels of this question, not names
  // that every object inherits.
  return code && Object.hasOwn(labels, code) ? labels[code]! : code
}

function named({ business, email }: Signal): Markup {
  // Without a business the name is a dash, and the email may then be the one thing that tells who
  // answered.
  return html`<b data-no-tr>${business || '—'}</b>${email && html`<small data-no-tr>${email}</small>`}`
}
