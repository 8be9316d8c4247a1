import { supa } from '../../core/client'
import { fmtDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { $ } from '../../core/page'
import { twice } from '../reading'

const ONE_HOUR = 3600

/** Lists what was posted for a business, and counts it on the overview; without one, nothing was. */
export async function showDocuments(business?: string): Promise<void> {
  const { data, error } = business
    ? await twice(() =>
        supa
          .from('reports')
          .select('title, period, created_at, file_path, file_url')
          .eq('owner', business)
          .order('created_at', { ascending: false }),
      )
    : { data: [], error: null }
  const reports = data ?? []
  const empty = $('docs-empty')!
  if (error) empty.textContent = 'Your documents could not be loaded. Reload to try again.'
  empty.hidden = reports.length > 0
  $('docs-table')!.hidden = reports.length === 0
  $('report-count')!.textContent = error ? '—' : String(reports.length)
  const links = await linksTo(reports.flatMap(({ file_path }) => file_path ?? []))
  draw(
    $('docs-body'),
    html`${reports.map(
      ({ title, period, created_at, file_path, file_url }) => html`<tr>
        <td class="ac-title"><b>${title}</b></td>
        <td data-label="Period">${period}</td>
        <td data-label="Added" class="date">${fmtDate(created_at)}</td>
        <td>${download(file_path ? links.get(file_path) : file_url)}</td></tr>`,
    )}`,
  )
}

async function linksTo(paths: string[]): Promise<Map<string, string>> {
  if (!paths.length) return new Map()
  const { data } = await supa.storage.from('documents').createSignedUrls(paths, ONE_HOUR)
  return new Map(data?.flatMap(({ path, signedUrl }) => (path && signedUrl ? [[path, signedUrl]] : [])))
}

function download(address: string | null | undefined): Markup | string {
  return address ? html`<a href="${address}" target="_blank" rel="noopener">Download ↓</a>` : '—'
}
