/*
 * Shows the documents posted for a business, with a download link beside each one that has an
 * address. `view` calls `readReports` for the rows, then `draw` for the table, the note for an
 * empty list and the count. Files kept in storage get a signed link through `linksTo`, while other
 * rows fall back on the web address they carry.
 */
import { supa } from '../../core/client'
import { fmtDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { $ } from '../../core/page'
import { view } from '../../core/view'
import { webAddress } from '../../core/web-address'
import { surely } from '../reading'

const ONE_HOUR = 3600

/** What was posted for a business, with the address of each document while there is one. */
type Report = Awaited<ReturnType<typeof readReports>>[number]

/** Counted on the overview, too. */
view<Report[]>({
  id: 'view-documents',
  unread: 'Your documents could not be loaded.',
  read: readReports,
  draw(all) {
    $('docs-empty')!.hidden = all.length > 0
    $('docs-table')!.hidden = all.length === 0
    $('report-count')!.textContent = String(all.length)
    draw($('docs-body'), html`${all.map(reportRow)}`)
  },
  blank: () => ($('report-count')!.textContent = '—'),
})

async function readReports(business: string) {
  const reports = await surely(() =>
    supa
      .from('reports')
      .select('title, period, created_at, file_path, file_url')
      .eq('owner', business)
      .order('created_at', { ascending: false }),
  )
  // A row without a file path becomes an empty array here, which `flatMap` flattens away, so only
  // stored files are sent for signing.
  const links = await linksTo(reports!.flatMap(({ file_path }) => file_path ?? []))
  return reports!.map((report) => ({
    ...report,
    address: report.file_path ? links.get(report.file_path) : webAddress(report.file_url),
  }))
}

/**
 * Signs all paths in one request and keys the links by path, so `readReports` needn't rely on
 * their order. A file that got no link is missing from the map and its row shows a dash.
 */
async function linksTo(paths: string[]): Promise<Map<string, string>> {
  if (!paths.length) return new Map()
  const { data, error } = await supa.storage.from('documents').createSignedUrls(paths, ONE_HOUR)
  if (error) throw error
  return new Map(data.flatMap(({ path, signedUrl }) => (path && signedUrl ? [[path, signedUrl]] : [])))
}

function reportRow({ title, period, created_at, address }: Report): Markup {
  return html`<tr>
    <td class="ac-title long"><b data-no-tr>${title}</b></td>
    <td data-label="Period" class="date">${period}</td>
    <td data-label="Added" data-meant="day" class="date">${fmtDate(created_at)}</td>
    <td>${address ? html`<a href="${address}" target="_blank" rel="noopener">Download ↓</a>` : '—'}</td></tr>`
}
