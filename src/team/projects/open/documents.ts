/*
 * Lists the files and notes of the open project and adds new ones. A note goes through the
 * section's common form, while a file is first put into storage and then recorded as a row that
 * points to it. What is known of a file is kept between attempts, so a second try goes on where
 * the first one failed. Messages are tied to the project the upload began in, since somebody may
 * open another one meanwhile.
 */
import { busy } from '../../../core/busy'
import { uuid } from '../../../core/device/ids'
import { explain } from '../../../core/failure'
import { fmtDate } from '../../../core/format'
import { html, type Markup } from '../../../core/html'
import { $, say } from '../../../core/page'
import { saveNew } from '../../../core/save-new'
import { projects } from '../projects'
import { empty } from './begun'
import { current, currentId, telling } from './current'
import { openFile, saveFile, storeFile } from './files'
import { asksToDelete, type RecordOf, readOf } from './records'
import { adds, section, typed } from './section'

type Doc = RecordOf<'project_docs'>

/**
 * This is 26,214,400 bytes, and a file of exactly that size still passes.
 */
const LARGEST = 25 * 1024 * 1024

/** Drawings, papers and notes that the crew of the open project sees, too. */
const documents = section<Doc>({
  id: 'jd-docs',
  list: 'jd-doc-list',
  none: 'No documents yet. Upload a drawing, plan, blueprint or photo, or add meeting details.',
  unread: 'The documents of this project could not be loaded.',
  read: (job) => readOf('project_docs', job),
  row,
  respond: {
    // The path is there because row draws this button for files alone, not for notes.
    open: ({ file_path }) => openFile(file_path!, "Couldn't open the file."),
    download: ({ file_path, file_name }) => saveFile(file_path!, file_name || 'File'),
    delete: asksToDelete('project_docs', 'document', ({ title, file_name }) => title || file_name || ''),
  },
  wire() {
    $('doc-form')!.addEventListener('submit', (event) => {
      event.preventDefault()
      void busy($('doc-form')!.querySelector('.btn'), upload)
    })
    adds('note-form', () => documents, {
      table: 'project_docs',
      // Either field is enough. Details without a title are stored under "Note", and a title
      // without details gets null for them.
      entered() {
        const [title, note] = [typed('note-title'), typed('note-text')]
        if (title || note) return { kind: 'note', title: title || 'Note', note: note || null }
        say('note-msg', 'Add a title or details.', 'err')
        return null
      },
      clear: ['note-title', 'note-text'],
      line: 'note-msg',
      done: 'Saved ✓',
    })
  },
})

/** A file is one document, however often it is sent before the answer arrives. */
const drafts = new WeakMap<File, { id: string; job_id: string; file_path?: string }>()

async function upload(): Promise<void> {
  const job_id = currentId()
  // Project and name are taken before the first wait, so that a late answer is told for this
  // project and not for the one open by then.
  const tell = telling('doc-msg', { id: job_id, name: current()?.name ?? '' })
  const file = $<HTMLInputElement>('doc-file')!.files?.[0]
  if (!file) return say('doc-msg', 'Choose a file first.', 'err')
  if (file.size > LARGEST) return say('doc-msg', 'File is over 25MB.', 'err')
  say('doc-msg', 'Uploading…')
  const known = drafts.get(file)
  // The same file keeps its id only within one project. Sent to another, it becomes a document of
  // its own with a new id and path.
  const draft = known?.job_id === job_id ? known : { id: uuid(), job_id }
  drafts.set(file, draft)
  if (!draft.file_path) {
    // Characters other than letters, digits, underscore, dot and hyphen become underscores: "plan
    // A#1.pdf" ends as "plan_A_1.pdf". The time keeps files of the same name apart, as storeFile
    // doesn't overwrite.
    const path = `${projects.business}/job_${job_id}/${Date.now()}_${file.name.replace(/[^\w.-]/g, '_')}`
    const failure = await storeFile(path, file)
    if (failure) return tell(`Upload failed: ${explain(failure)}`, 'err')
    // Set only after the file is stored. If saving the row fails, the next attempt skips the
    // upload and reuses this path.
    draft.file_path = path
  }
  const row = { ...draft, employer: projects.business, kind: 'file', file_name: file.name }
  const { error } = await saveNew('project_docs', row)
  if (error) return tell(explain(error.message), 'err')
  // Clears the field only if it still holds this file, so one chosen during the upload stays.
  empty(job_id, 'doc-file', file)
  tell('Uploaded ✓', 'ok')
  await documents.load()
}

function row({ id, kind, title, note, file_name, created_at }: Doc): Markup {
  const name = file_name || 'File'
  return html`<tr data-id="${id}">
    <td class="ac-title"><div>${
      kind === 'note'
        ? html`<b data-no-tr>${title || 'Note'}</b>${note && html`<small class="written" data-no-tr>${note}</small>`}`
        : html`<button type="button" class="btn-pay" data-do="open" data-no-tr>${name}</button>
          <button type="button" class="btn-pay" data-do="download" aria-label="Download ${name}">Download</button>`
    }</div></td>
    <td class="date ac-lead">${fmtDate(created_at)}</td>
    <td><div class="acts"><button type="button" class="mini danger" data-do="delete" title="Delete" aria-label="Delete"><i data-ic=trash></i></button></div></td>
  </tr>`
}
