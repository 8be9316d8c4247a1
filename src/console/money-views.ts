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

/** Takes the views out that the menu hides: a bookmark would open them, with zeros where nothing may be read. */
export function removeMoneyViews(): void {
  for (const entry of MONEY_ENTRIES) {
    const links = document.querySelectorAll<HTMLElement>(
      `.side-menu [data-view="${entry}"], .side-menu [data-group="${entry}"] [data-view]`,
    )
    for (const link of links) $(link.dataset.view!)?.remove()
  }
}
