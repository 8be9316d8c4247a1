/*
 * Shows what a business can expect to receive in three months, this one and the next two. Reading
 * fetches unpaid invoices and active templates side by side, `forecast` sums both by month, and
 * drawing makes a table row for each month. The day is taken once in `read` and handed on, so that
 * the query's range and the months summed agree.
 */
import { supa } from '../../core/client'
import { dateFormat, money, readDate, today10 } from '../../core/format'
import { draw, html } from '../../core/html'
import { publish } from '../../core/namespace'
import { $ } from '../../core/page'
import { pageAll } from '../../core/reading'
import { view } from '../../core/view'
import { chargedToday } from '../recurring/charging'
import { forecast, type Month, monthsFrom } from './months'

declare module '../../core/namespace' {
  interface Namespace {
    initForecast?: typeof initForecast
  }
}

const UNREAD = 'The forecast could not be loaded, so no figures are shown. Reload to try again.'
const labels = dateFormat({ month: 'long', year: 'numeric' })

/** The cash that the next months will bring, on the overview. */
const card = view<Month[]>({
  id: 'forecast-card',
  async read(business) {
    const today = today10()
    const [invoices, templates] = await Promise.all([readDue(business, today), readTemplates(business)])
    return forecast(invoices, templates, today)
  },
  // A key such as "2026-11" gets a "-01" so that `readDate` has a whole day to read.
  draw(months) {
    draw(
      $('forecast-list'),
      html`${months.map(
        ({ key, invoices, recurring }) => html`<tr>
          <td><b>${labels.format(readDate(`${key}-01`)!)}</b></td>
          <td class="num">${money(invoices)}</td>
          <td class="num">${money(recurring)}</td>
          <td class="num expected"><b>${money(invoices + recurring)}</b></td>
        </tr>`,
      )}`,
    )
  },
  blank: () => draw($('forecast-list'), html`<tr><td colspan="4"><span class="msg err">${UNREAD}</span></td></tr>`),
})

const initForecast = ({ id }: { id: string }) => card.open(id)

function readDue(owner: string, today: string) {
  // On 2026-11-30 the range runs from 2026-11-01 up to, but without, 2027-02-01: asking
  // `monthsFrom` again from the last month gives the one after it. Invoices without a due date
  // match neither bound.
  const [first, , last] = monthsFrom(today)
  return pageAll((from, to) =>
    supa
      .from('invoices')
      .select('amount, amount_paid, not_owed, due_on')
      .eq('owner', owner)
      .not('status', 'in', '(paid,void,cancelled)')
      .gte('due_on', `${first}-01`)
      .lt('due_on', `${monthsFrom(`${last}-01`)[1]}-01`)
      .order('id')
      .range(from, to),
  )
}

async function readTemplates(owner: string) {
  // Ordered by id, as the invoices are, so that no row slips between two pages.
  const active = await pageAll((from, to) =>
    supa.from('recurring_invoices').select('*').eq('owner', owner).eq('active', true).order('id').range(from, to),
  )
  return chargedToday(active)
}

publish({ initForecast })
