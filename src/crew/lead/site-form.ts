import { attachVoice } from '../../core/device/voice'
import { draw, html, type Markup } from '../../core/html'
import { type FormPage, formPage } from '../../core/lists/form-page'
import { mark } from '../../core/lists/rows'
import { $, say } from '../../core/page'
import { toast } from '../../core/toast'
import { crew, type Job } from '../context'
import { showChosen } from '../files'
import { offerLedJobs } from './board'
import { jobHead } from './job-head'

/** What the forms of the site have in common: their page, their way back, pictures and dictation. */
export function mountSiteForm(
  name: 'dr' | 'cr',
  list: string,
  label: string,
  open: () => void,
  submit: () => unknown,
): FormPage {
  const form = $<HTMLFormElement>(`${name}-form`)!
  const page = formPage({ formId: form, label, backLabel: 'Back to list', btnClass: 'cat-add', btnStyle: '' })!
  $(list)!.closest('table')!.before(page.addBtn)
  $(list)!.addEventListener('input', ({ target }) => searchJob(target as HTMLInputElement))
  page.addBtn.addEventListener('click', () => open())
  $(`${name}-cancel`)!.addEventListener('click', page.close)
  form.addEventListener('submit', (event) => {
    event.preventDefault()
    void submit()
  })
  const photos = $<HTMLInputElement>(`${name}-photos`)!
  photos.addEventListener('change', () => showChosen($(`${name}-chosen`)!, photosOf(name)))
  for (const field of form.querySelectorAll('textarea')) attachVoice(field)
  return page
}

/**
 * Tells how it went with what a form held when it was sent. Whoever has gone back to the list is told there, and after a
 * failure finds the form with all that was entered, unless it holds something else by now. Answers whether it is open.
 */
export function tell(
  name: 'dr' | 'cr',
  { open }: FormPage,
  isSame: boolean,
  text: string,
  kind: 'ok' | 'warn' | 'err',
): boolean {
  if (isSame) say(`${name}-msg`, text, kind)
  if (isSame && $(`${name}-form`)!.checkVisibility()) return true
  if (isSame && kind === 'err') open()
  toast(text)
  return false
}

export function photosOf(name: 'dr' | 'cr'): File[] {
  return [...($<HTMLInputElement>(`${name}-photos`)!.files ?? [])]
}

export function resetSiteForm(name: 'dr' | 'cr', job?: string): void {
  const select = $<HTMLSelectElement>(`${name}-project-sel`)!
  const chosen = job || select.value
  $<HTMLFormElement>(`${name}-form`)!.reset()
  offerLedJobs(select.id)
  if (crew.ledJobs.some(({ id }) => id === chosen)) select.value = chosen
  showChosen($(`${name}-chosen`)!, [])
}

/** Draws the records of each job under its name, with the way to add one there and, among several, to look for one. */
export function drawByJob(
  list: string,
  columns: number,
  label: string,
  none: string,
  rowsOf: (job: Job) => Markup[],
): void {
  const body = $(list)!
  const typed = new Map(searches(body).map(({ dataset, value }) => [dataset.search, value]))
  draw(
    body,
    html`${crew.ledJobs.map((job) => {
      const rows = rowsOf(job)
      return html`${jobHead(job, columns)}
        <tr data-nohit><td colspan="${columns}"><div class="with-acts">
          <button type="button" class="btn quiet" data-do="new" data-job="${job.id}" aria-label="${label} for ${job.name}"><i data-ic=add></i><span class="pic">＋ </span>${label}</button>
          ${
            rows.length > 1 &&
            html`<label class="find"><i data-ic=search></i><input type="search" data-search="${job.id}" value="${typed.get(job.id)}" placeholder="Filter…" aria-label="Filter ${job.name}" autocomplete="off"></label>`
          }
        </div></td></tr>
        ${rows.length ? rows : html`<tr data-nohit><td colspan="${columns}">${none}</td></tr>`}`
    })}`,
  )
  searches(body).forEach(searchJob)
}

const searches = (body: HTMLElement) => [...body.querySelectorAll<HTMLInputElement>('[data-search]')]

/** Leaves only the rows of a job that hold what is typed over them. */
function searchJob(search: HTMLInputElement): void {
  const wanted = search.value.trim().toLowerCase()
  for (const row of search.closest('tbody')!.querySelectorAll<HTMLElement>(`[data-of="${search.dataset.search}"]`)) {
    mark(row, 'data-searchhide', !row.textContent!.toLowerCase().includes(wanted))
  }
}
