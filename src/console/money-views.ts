import { draw, html } from '../core/html'
import { $ } from '../core/page'

/** Menu groups and views that only those see who may see money. */
export const MONEY_ENTRIES = [
  'billing',
  'team',
  'view-customers',
  'view-command',
  'view-reports',
  'view-receipts',
  'view-recurring',
  'view-billtime',
  'view-payments',
  'view-estimates',
  'view-invoices',
  'view-expenses',
]

/** A bookmark still leads to a view that the menu hides. It says why it is closed, where empty lists and zeros would stand. */
export function closeMoneyViews(): void {
  const links = MONEY_ENTRIES.flatMap((entry) => [
    ...document.querySelectorAll<HTMLElement>(
      `.side-menu [data-view="${entry}"], .side-menu [data-group="${entry}"] [data-view]`,
    ),
  ])
  const closed = html`<section class="panel empty"><h1>Not part of your role</h1><p>The owner, admins and the bookkeeper work with this view. Ask the owner if you need it.</p></section>`
  for (const view of new Set(links.map(({ dataset }) => dataset.view!))) draw($(view), closed)
}
