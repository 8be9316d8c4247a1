/*
 * Moves the item catalogue out to a CSV file and back. An import decodes and parses the file,
 * reads entries from it, asks for confirmation, plans the writes against the stored items, and
 * then sends, logs and reports them. Nothing is written before the confirmation. Remarks from
 * reading and refusals from writing gather in one list, which is shown at the end.
 */
import { logAudit } from '../../business/audit'
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { openDialog } from '../../core/dialog'
import { explain, isConnectionLost } from '../../core/failure'
import { html } from '../../core/html'
import { downloadCSV, plainCsvText } from '../../core/lists/csv'
import { grouped } from '../../core/lists/grouped'
import { showModal } from '../../core/modal'
import { pageAll } from '../../core/reading'
import { toast } from '../../core/toast'
import { writeResilient } from '../../core/tolerant-write'
import { catalogueCells, parseCsv, planWrites, type Remark, readEntries, separatorIn, type Write } from './csv'

/** Items written with one request. */
const AT_ONCE = 200
const UNCHOSEN = 'Choose a client first.'

interface Outcome {
  added: number
  updated: number
  remarks: Remark[]
  /** Why the rest wasn't tried. */
  stopped?: string
}

/** Hands out the whole catalogue as a spreadsheet. */
export async function exportItems(business: string): Promise<void> {
  if (!business) return toast(UNCHOSEN)
  const items = await catalogueOf(business)
  downloadCSV('items-catalog.csv', catalogueCells(items), (rows) => plainCsvText(rows, '\n'))
  logAudit('item', 'exported', null, `${items.length} items → CSV`, null, business)
}

/**
 * Export and import share this order. Where items have the same name, `planWrites` pairs lines and
 * items by position, so the id has to settle ties the same way both times.
 */
const catalogueOf = (business: string) =>
  pageAll((from, to) => supa.from('items').select('*').eq('owner', business).order('name').order('id').range(from, to))

/** Adds and changes items from a spreadsheet, by their names. Answers whether anything was written. */
export async function importItems(business: string, file: File): Promise<boolean> {
  if (!business) return refuse(UNCHOSEN)
  const text = await textOf(file).catch(() => null)
  if (text === null) return refuse("Couldn't read the file.")
  const rows = parseCsv(text)
  // Blank lines are rows, too, so only rows with some text count: the heads and one item make the
  // least of two.
  if (rows.filter((row) => row.some((cell) => cell.trim())).length < 2) {
    return refuse('The CSV needs a header row plus at least one item.')
  }
  const { entries, remarks, hasNames } = readEntries(rows, separatorIn(text))
  // Asked before the entries are counted: without this column each line would be refused, and the
  // message would hide the cause.
  if (!hasNames) return refuse("CSV must have a 'Name' column.")
  if (entries.length === 0) return refuse('No valid item rows found in the CSV.')
  const title = `Import ${entries.length} item(s)? Items with a matching name are updated; new names are added.`
  if (!(await openDialog({ title, okText: 'Continue' }))) return false

  // New ids are made once, before anything is sent, so rows that are sent again in smaller
  // portions keep theirs.
  const writes = planWrites(entries, await catalogueOf(business), uuid)
  const outcome = await write(business, writes, remarks)
  logAudit('item', 'imported', null, `${outcome.added} added, ${outcome.updated} updated`, null, business)
  tell(outcome)
  return true
}

function refuse(reason: string): boolean {
  toast(reason)
  return false
}

/** Spreadsheets on Windows may still write the letters of western Europe their own way. */
async function textOf(file: File): Promise<string> {
  const bytes = await file.arrayBuffer()
  try {
    // With `fatal`, bytes that aren't UTF-8 throw instead of turning into replacement signs, and
    // that is what leads to the second decoder. A windows-1252 "é" before a comma, for example, is
    // no valid UTF-8.
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder('windows-1252').decode(bytes)
  }
}

async function write(business: string, writes: Write[], remarks: Remark[]): Promise<Outcome> {
  const outcome: Outcome = { added: 0, updated: 0, remarks }
  const count = ({ isNew, lines }: Write) => {
    outcome.added += Number(isNew)
    outcome.updated += lines.length - Number(isNew)
  }
  // The rows of one request have the same columns: what one of them lacked would be emptied.
  const columnsOf = ({ isNew, fields }: Write) => [isNew, ...Object.keys(fields).sort()].join()
  /** Answers what stops the import. */
  const writeAll = async (portion: Write[]): Promise<string | undefined> => {
    const rows = portion.map(({ id, fields }) => ({ ...fields, id, owner: business }))
    const { error } = await supa.from('items').upsert(rows)
    if (!error) return void portion.forEach(count)
    // A lost connection ends the import with a reason, since halving the portion would only fail
    // again. An answer of undefined means go on.
    if (isConnectionLost(error.message)) return explain(error.message)
    if (portion.length === 1) return void (await writeOne(portion[0]!))
    // One bad row refuses all that are sent with it.
    const half = Math.ceil(portion.length / 2)
    // One bad row among 200 stands alone after at most eight halvings (100, 50, 25, 13, 7, 4, 2,
    // 1), while the good halves go through whole. The second half is sent only if the first didn't
    // stop the import.
    return (await writeAll(portion.slice(0, half))) ?? writeAll(portion.slice(half))
  }
  // The last try for a row that was refused by itself. A new item takes its id and owner along in
  // the row; for a stored one only the fields are sent, with the id beside them.
  const writeOne = async (item: Write): Promise<void> => {
    const { id, isNew, fields, lines } = item
    const written = await (isNew
      ? writeResilient('items', { ...fields, id, owner: business }, { attempts: 14 })
      : writeResilient('items', fields, { id, attempts: 14 }))
    if (!written.error) return count(item)
    remarks.push({ line: lines[0]!, name: fields.name ?? '', text: `Refused: ${explain(written.error.message)}` })
  }
  // Grouping comes before cutting, so that no portion mixes sets of columns.
  for (const part of grouped(writes, columnsOf).values()) {
    for (let from = 0; from < part.length; from += AT_ONCE) {
      const stopped = await writeAll(part.slice(from, from + AT_ONCE))
      if (stopped) return { ...outcome, stopped }
    }
  }
  return outcome
}

function tell({ added, updated, remarks, stopped }: Outcome): void {
  // The first word of a remark decides: `readEntries` and `writeOne` both begin with "Refused" for
  // a line that wasn't taken. An unreadable price is listed but isn't a failure. Whoever rewords
  // these texts must keep that word.
  const refused = remarks.filter(({ text }) => text.startsWith('Refused')).length
  const sums = [`${added} added`, `${updated} updated`, refused > 0 && `${refused} failed`].filter(Boolean).join(' · ')
  if (!stopped && remarks.length === 0) return void toast(`Import complete ✓\n${sums}`)
  // Refusals from writing were appended after the remarks from reading; sorting puts them back in
  // the file's order.
  const listed = remarks.toSorted((one, other) => one.line - other.line)
  showModal(html`<section class="dlg import">
    <h2>${stopped ? 'The import stopped half-way' : 'Import complete ✓'}</h2>
    <p class="note">${sums}</p>
    ${stopped && html`<p class="msg err">Not all items were saved: ${stopped} Import the same file again then: what is there already isn't added twice.</p>`}
    ${
      listed.length > 0 &&
      html`<table><thead><tr><th class="num" data-meant="row">Line</th><th>Item</th><th>What happened</th></tr></thead>
        <tbody>${listed.map(({ line, name, text }) => html`<tr><td class="num">${line}</td><td data-no-tr>${name || '—'}</td><td>${text}</td></tr>`)}</tbody></table>`
    }
    <footer><button type="button" class="btn" data-cancel>Done</button></footer>
  </section>`)
}
