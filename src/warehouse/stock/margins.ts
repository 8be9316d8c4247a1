/*
 * Fetches revenue and costs by job from the job_margins procedure and shows them as a table that
 * can be sorted and searched. The view reads the rows, drops jobs without figures and passes the
 * rest to the held table, whose columns turn a row into text or a cell. FIGURES serves twice: it
 * limits what amount() accepts and decides which jobs are kept. Undecided lines and labour hours
 * have no column of their own and appear inside the job and labour cells.
 */
import { supa } from '../../core/client'
import { money } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { heldTable } from '../../core/lists/held'
import { view } from '../../core/view'
import { followStock } from './shelves'

const COSTS = ['direct_materials', 'stock_materials', 'other_costs', 'labour_cost'] as const
const FIGURES = ['revenue', ...COSTS, 'committed', 'undecided_lines'] as const

interface Margin extends Record<(typeof FIGURES)[number] | 'labour_hours' | 'margin' | 'unreviewed', number | null> {
  id: string
  job: string
}

/**
 * Is spread into a column, so whatever the column sets after the spread wins: “Other costs”
 * replaces 'num' by 'num ac-off' this way. Sorting goes by the field, not by the formatted money.
 */
const amount = (of: (typeof FIGURES)[number] | 'margin') => ({
  text: (row: Margin) => money(row[of]),
  as: 'num',
  sort: of,
})

const list = heldTable<Margin>({
  body: 'wh-margin-list',
  called: 'job margins',
  columns: [
    { head: 'Job', text: ({ job }) => job, cell: jobCell, as: 'ac-title', sort: 'job' },
    { head: 'Revenue', ...amount('revenue') },
    {
      head: 'Direct materials',
      ...amount('direct_materials'),
      hint: 'Direct-to-job purchase lines confirmed delivered',
    },
    { head: 'Stock materials', ...amount('stock_materials'), hint: 'Stock issued to the job, less returns' },
    {
      head: 'Other costs',
      ...amount('other_costs'),
      as: 'num ac-off',
      hint: 'Other job expenses not tied to a purchase order',
    },
    { head: 'Labour', ...amount('labour_cost'), cell: labourCell },
    { head: 'Margin', ...amount('margin'), cell: marginCell },
    {
      head: 'Committed',
      ...amount('committed'),
      as: 'num ac-off muted',
      hint: 'Direct-to-job lines ordered but not yet confirmed — not in the margin',
    },
    {
      head: 'Unreviewed',
      text: ({ unreviewed }) => Number(unreviewed),
      cell: unreviewedCell,
      as: 'num ac-off',
      sort: 'unreviewed',
      hint: 'Material movements the office has not reviewed yet',
    },
  ],
  search: 'Search jobs…',
  empty: 'No job has brought or cost anything yet.',
})

/** What every job brought and cost. Only those who may see the books have it. */
export const margins = view<Margin[]>({
  id: 'wh-margins',
  unread: 'The job margins could not be loaded.',
  async read() {
    const { data, error } = await supa.rpc('job_margins')
    if (error) throw new Error(error.message)
    // The rows get their place in the answer as id. It is given before the filter, so ids may have
    // gaps and hold for this reading only.
    const all = data.map((row: Omit<Margin, 'id'>, place: number) => ({ ...row, id: String(place) }))
    // Number(null) is 0, so a job with nothing but nulls and zeros is dropped. One with only
    // undecided lines stays.
    return all.filter((row: Margin) => FIGURES.some((figure) => Number(row[figure])))
  },
  draw(rows, element) {
    element.hidden = rows.length === 0
    list.show(rows)
  },
  // Takes back the hiding that draw() does when there are no rows.
  blank(element) {
    element.hidden = false
  },
})
followStock(margins)

/**
 * The cells have to be function declarations: the columns above use them while the module loads,
 * when a const down here would not be set yet.
 */
function jobCell({ job, undecided_lines }: Margin): Markup {
  const undecided = Number(undecided_lines)
  const decide =
    'Purchase-order lines on this job still need an into-stock / direct-to-job decision (Material orders › Receive)'
  return html`<div><b>${job}</b>${undecided > 0 && html` <span class="pill overdue" title="${decide}">${undecided} to decide</span>`}</div>`
}

function labourCell({ labour_cost, labour_hours }: Margin): Markup {
  return html`<span title="${Number(labour_hours)} h">${money(labour_cost)}</span>`
}

function marginCell(row: Margin): Markup {
  const margin = Number(row.margin)
  return html`<b class="${margin < 0 ? 'less' : margin > 0 ? 'more' : 'muted'}">${money(margin)}</b>`
}

function unreviewedCell(row: Margin): Markup {
  const unreviewed = Number(row.unreviewed)
  return html`${unreviewed > 0 ? html`<span class="pill unpaid">${unreviewed}</span>` : '0'}`
}
