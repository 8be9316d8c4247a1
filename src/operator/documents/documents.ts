/*
 * Lists the documents filed for businesses and files new ones. Each portion of the list is read
 * first, then its stored files get temporary links in one request, which the File column shows.
 * The form uploads a chosen file before it saves the row that points to it, then reads the list
 * again through `window.__reloadDocs`. The id of the next document is kept between attempts.
 */
import { supa } from '../../core/client'
import { put, textIn } from '../../core/controls'
import { uuid } from '../../core/device/ids'
import { openDialog } from '../../core/dialog'
import { explain, whyUnsaved } from '../../core/failure'
import { fmtDate } from '../../core/format'
import { hasChanged } from '../../core/has-changed'
import { html, type Markup } from '../../core/html'
import { type Source, stored } from '../../core/lists/portions'
import { table } from '../../core/lists/table'
import { $, say } from '../../core/page'
import { saveNew } from '../../core/save-new'
import { onSubmit } from '../../core/submit'
import { lazyView } from '../../core/views'
import { webAddress } from '../../core/web-address'

declare global {
  interface Window {
    /** Reads the documents that were filed for businesses again. */
    __reloadDocs?: () => unknown
  }
}

interface Filed {
  id: string
  title: string | null
  client: string | null
  period: string | null
  created_at: string
  file_url: string | null
  file_path: string | null
  /** Opens its file, for an hour. */
  signed?: string | null
}

const ONE_HOUR = 3600
const all = stored<Filed>('list_filed')

const source: Source<Filed> = async (_all, asked) => {
  const portion = await all(textIn('doc-filter'), asked)
  // An empty array makes `flatMap` drop the row, so documents that are only a web address ask for
  // no signature.
  const paths = portion.rows.flatMap(({ file_path }) => file_path || [])
  const signed = paths.length ? (await supa.storage.from('documents').createSignedUrls(paths, ONE_HOUR)).data : []
  // If signing fails, `data` is null and the map stays empty: the list still appears, with a dash
  // in place of those links.
  const links = new Map(signed?.map(({ path, signedUrl }) => [path, signedUrl]))
  for (const row of portion.rows) row.signed = links.get(row.file_path)
  return portion
}

const documents = table<Filed>({
  id: 'view-new-doc',
  ofRecord: true,
  body: 'doc-list',
  called: 'documents',
  source,
  columns: [
    {
      head: 'Title',
      text: ({ title }) => title,
      cell: ({ title }) => html`<b data-no-tr>${title || '—'}</b>`,
      as: 'ac-title long',
      sort: 'title',
    },
    { head: 'Client', text: ({ client }) => client, typed: true },
    { head: 'Period', text: ({ period }) => period },
    {
      head: 'Added',
      meant: 'day',
      text: ({ created_at }) => fmtDate(created_at),
      as: 'date ac-third',
      sort: 'created_at',
    },
    { head: 'File', cell: fileCell, as: 'ac-third' },
    {
      head: '',
      cell: () =>
        html`<button type="button" class="mini danger" data-do="delete" title="Delete" aria-label="Delete"><i data-ic=trash></i></button>`,
      as: 'ac-third',
    },
  ],
  search: 'Search documents — title, client, period…',
  empty: 'No documents yet.',
  respond: {
    async delete(id) {
      const question = { title: 'Delete this document?', okText: 'Delete', danger: true }
      if (!(await openDialog(question))) return
      // `select('id')` makes the deletion answer with the rows that it removed, so one that
      // matched nothing can be told apart.
      return hasChanged(supa.from('reports').delete().eq('id', id).select('id'))
    },
  },
})

/** What was filed for businesses, which open it in their own console, and the form to file more. */
export function startDocuments(): void {
  window.__reloadDocs = documents.load
  $('doc-filter')!.addEventListener('change', () => documents.load())
  onSubmit('report-form', file)
  lazyView('doc-list', () => documents.open(''))
}

function fileCell({ signed, file_path, file_url }: Filed): Markup {
  // A stored file goes before a web address: a row with both shows the file, or a dash if that
  // couldn't be signed.
  const address = file_path ? signed : webAddress(file_url)
  if (!address) return html`—`
  return html`<a href="${address}" target="_blank" rel="noopener">${file_path ? 'Download ↓' : 'Open'}</a>`
}

/** However often it is sent, it is one document. */
let id = uuid()

async function file(form: HTMLFormElement): Promise<void> {
  say('rep-msg')
  if (!form.reportValidity()) return
  const title = textIn('rep-title').trim()
  const link = textIn('rep-url').trim()
  // A title of nothing but blanks gets past the browser's own check for required fields, but not
  // past this one.
  if (!title) return say('rep-msg', 'Enter a title.', 'err')
  if (link && !webAddress(link)) return say('rep-msg', 'The link has to begin with https://.', 'err')
  say('rep-msg', 'Saving…')
  const owner = textIn('rep-client')
  const chosen = $<HTMLInputElement>('rep-file')!.files?.[0]
  // "Plan (1).pdf" is stored as "Plan__1_.pdf" behind the owner and the time in milliseconds,
  // which keeps two files of the same name apart.
  const path = chosen && `${owner}/${Date.now()}_${chosen.name.replace(/[^\w.-]/g, '_')}`
  // Uploaded first, so that no saved row names a file that never arrived.
  if (path) {
    const { error } = await supa.storage.from('documents').upload(path, chosen)
    if (error) return say('rep-msg', `Upload failed: ${explain(error.message)}`, 'err')
  }
  const { error } = await saveNew('reports', {
    id,
    owner,
    title,
    period: textIn('rep-period').trim(),
    file_url: link || null,
    file_path: path || null,
  })
  if (error) return say('rep-msg', whyUnsaved('document', error, 'Add document'), 'err')
  // Renewed only after success: a failed attempt keeps its id for the next try, while the next
  // document must not reuse this one.
  id = uuid()
  form.reset()
  // `reset` clears the choice of business as well; it is put back so that several documents can be
  // filed in a row for one.
  put('rep-client', owner)
  say('rep-msg', 'Document added ✓', 'ok')
  window.__reloadDocs?.()
}
