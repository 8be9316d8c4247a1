import { supa } from '../../core/client'
import { money } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { $ } from '../../core/page'
import { view } from '../../core/view'
import { followStock } from './shelves'

const COSTS = ['direct_materials', 'stock_materials', 'other_costs', 'labour_cost'] as const
const FIGURES = ['revenue', ...COSTS, 'committed', 'undecided_lines'] as const

interface Margin extends Record<(typeof FIGURES)[number] | 'labour_hours' | 'margin' | 'unreviewed', number | null> {
  job: string
}

/** What every job brought and cost. Only those who may see the books have it. */
export const margins = view<Margin[]>({
  id: 'wh-margins',
  unread: 'The job margins could not be loaded.',
  async read() {
    const { data, error } = await supa.rpc('job_margins')
    if (error) throw new Error(error.message)
    return data.filter((row: Margin) => FIGURES.some((figure) => Number(row[figure])))
  },
  draw(rows, element) {
    element.hidden = rows.length === 0
    draw($('wh-margin-list'), html`${rows.map(marginRow)}`)
  },
  blank(element) {
    element.hidden = false
  },
})
followStock(margins)

function marginRow(row: Margin): Markup {
  const { job, revenue, direct_materials, stock_materials, other_costs, labour_cost, labour_hours, committed } = row
  const margin = Number(row.margin)
  const undecided = Number(row.undecided_lines)
  const unreviewed = Number(row.unreviewed)
  const decide =
    'Purchase-order lines on this job still need an into-stock / direct-to-job decision (Material orders › Receive)'
  return html`<tr><td><b>${job}</b>${undecided > 0 && html` <span class="pill overdue" title="${decide}">${undecided} to decide</span>`}</td>
    <td class="num">${money(revenue)}</td>
    <td class="num">${money(direct_materials)}</td>
    <td class="num">${money(stock_materials)}</td>
    <td class="num ac-off">${money(other_costs)}</td>
    <td class="num" title="${Number(labour_hours)} h">${money(labour_cost)}</td>
    <td class="num"><b class="${margin < 0 ? 'less' : margin > 0 ? 'more' : 'muted'}">${money(margin)}</b></td>
    <td class="num ac-off muted">${money(committed)}</td>
    <td class="num ac-off">${unreviewed > 0 ? html`<span class="pill unpaid">${unreviewed}</span>` : '0'}</td></tr>`
}
