/*
 * Prints one day's site log: the facts, a table of the crew's labor, the photos and a signature
 * line. The letterhead and the signed photo addresses are awaited together first; the rest comes
 * from the log itself.
 */
import { fmtDate } from '../../core/format'
import { html, ownWord } from '../../core/html'
import { letterhead } from '../letterhead'
import { printDocument, signedPhotos } from '../record'
import { bullets, factTable, pictures, type RecordOf, recordHead, recordTable, signatureLines } from '../record-parts'

/**
 * An entry of the log's labor column. Each field is optional, and the table below copes with any
 * of them missing.
 */
interface LaborLine {
  name?: string
  level?: string
  trade?: string
  hours?: number
  task?: string
}

/** Prints what a crew reported of one day on site. */
export async function printSiteReport(
  log: RecordOf<'site_logs'>,
  business: string,
  project?: string | null,
): Promise<void> {
  const [{ name, header }, photos] = await Promise.all([letterhead(business), signedPhotos(log.photos)])
  // An unset flag leaves a false or empty value, which the filter removes, so the join puts dots
  // only between flags that are set.
  const flags = [
    log.material_delay && '⚠ Material delay',
    log.safety_incident && '⚠ Safety incident',
    log.inspection_passed && '✓ Inspection passed',
    log.change_request && 'Change requested',
  ].filter(Boolean)
  // Anything but a list, null included, counts as no labor, and the table then says so in words.
  const labor: LaborLine[] = Array.isArray(log.labor) ? log.labor : []
  const day = fmtDate(log.log_date)
  const facts = factTable([
    ['Project', html`<b data-no-tr>${project || '—'}</b>`],
    ['Date', day],
    ['Report type', log.source === 'worker' && ownWord('👷 Worker report')],
    ['Weather', html`${log.weather || '—'}`],
    ['Work performed', bullets(log.work_done)],
    ['Flags', flags.length > 0 && html`${flags.join(' · ')}`],
    ['Delay detail', log.delay_detail],
    ['Incident detail', log.incident_detail],
  ])
  // A missing level or trade leaves no stray space: with only a trade, the cell holds just that
  // trade. An entry without hours prints as 0h, and one without a name as Crew.
  const people = recordTable({
    heads: ['Name', 'Trade', '#Hours', 'Task'],
    rows: labor.map(({ name: person, level, trade, hours, task }) => [
      person || ownWord('Crew'),
      [level, trade].filter(Boolean).join(' '),
      `${hours ?? 0}h`,
      task,
    ]),
    none: 'No labor logged',
  })
  printDocument(
    `${name} — Daily report ${day}`,
    html`${recordHead(header, 'Daily site report', day)}${facts}<h2>Labor on site</h2>${people}
      ${pictures(
        'Site photos',
        photos.map((photo) => [photo, '']),
      )}${signatureLines('Prepared by (crew lead)', name)}`,
  )
}
