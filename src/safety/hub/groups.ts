import { html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'

/** Rows under the name of their status, with their number. A status without rows has no head; rows without one follow at the end. */
export function byStatus<Row>(
  rows: Row[],
  columns: number,
  draw: (row: Row) => Markup,
  groups: [status: string, label: string][],
  statusOf: (row: Row) => string,
): Markup {
  const named = new Set(groups.map(([status]) => status))
  return html`${groups.map(([status, label]) => {
    const own = rows.filter((row) => statusOf(row) === status)
    return (
      own.length > 0 &&
      html`<tr class="grp-hd"><td colspan="${columns}"><b>${pictured(label)}</b> · ${own.length}</td></tr>${own.map(draw)}`
    )
  })}${rows.filter((row) => !named.has(statusOf(row))).map(draw)}`
}
