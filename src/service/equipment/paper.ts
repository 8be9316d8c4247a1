/*
 * Writes the equipment register out as a CSV download or as a printed document. Both begin with
 * assetRows, which puts readable words in place of the status and adds the names of holder and
 * job, and both keep the order of the items they are given. The business name and the printing
 * itself are reached by name through run.
 */
import { locale, money, today10 } from '../../core/format'
import { html, theirs } from '../../core/html'
import { downloadCSV } from '../../core/lists/csv'
import { run } from '../../shell/areas'
import { holderOf, jobOf, type Register, statusLabel } from './item'

/** The whole register, whatever the list is narrowed to. */
function assetRows({ items, people, jobs }: Register) {
  // The spread has to come first so that the label replaces the raw status. From here on an item
  // reads 'Checked out' and no longer 'in_use', so code using these rows can't compare status
  // codes.
  return items.map((item) => ({
    ...item,
    status: statusLabel(item.status),
    holder: holderOf(item, people) || '',
    job: jobOf(item, { jobs }) ?? '',
  }))
}

export function exportRegister(data: Register): void {
  const heads = [
    'Name',
    'Category',
    'Serial / tag',
    'Status',
    'Held by',
    'On job',
    'Location',
    'Next service',
    'Purchase cost',
    'Notes',
  ]
  // Only position ties these cells to the headings above: a column added to one list needs the
  // same place in the other.
  const rows = assetRows(data).map((asset) => [
    asset.name,
    asset.category,
    asset.identifier,
    asset.status,
    asset.holder,
    asset.job,
    asset.location,
    asset.next_service,
    asset.purchase_cost,
    asset.notes,
  ])
  downloadCSV(`equipment-register-${today10()}.csv`, [heads, ...rows])
}

export async function printRegister(business: string, data: Register): Promise<void> {
  const assets = assetRows(data)
  const name = (await run('_bizName', business)) || 'Your company'
  const rows = assets.map(
    (
      asset,
    ) => html`<tr><td data-no-tr><b>${asset.name}</b>${asset.identifier && html`<br><small>${asset.identifier}</small>`}</td>
      <td>${asset.category}</td>
      <td>${[asset.status, asset.holder || asset.job].filter(Boolean).join(' · ')}</td>
      <td>${theirs(asset.location) || (asset.job && 'On job')}</td><td>${asset.next_service ?? '—'}</td>
      <td class="r">${asset.purchase_cost != null && money(asset.purchase_cost)}</td></tr>`,
  )
  // Retired and lost items count too, and a missing cost adds 0: costs of 120, null and 80 give
  // 200.
  const worth = assets.reduce((sum, { purchase_cost }) => sum + (purchase_cost ?? 0), 0)
  const body = html`<div class="hdr"><div><h1 data-no-tr>${name}</h1><p class="muted">Equipment &amp; tool register</p></div>
      <div class="r"><b>${assets.length} asset${assets.length !== 1 && 's'}</b><br>Printed ${new Date().toLocaleDateString(locale())}</div></div>
    <table><thead><tr><th>Asset</th><th>Category</th><th>Status</th><th>Location</th><th>Next service</th><th class="r">Cost</th></tr></thead>
      <tbody>${rows.length ? rows : html`<tr><td colspan="6">No equipment on the register.</td></tr>`}</tbody>
      <tfoot><tr><th colspan="5">Total purchase value</th><th class="r">${money(worth)}</th></tr></tfoot></table>`
  await run('_printDoc', 'Equipment register', body)
}
