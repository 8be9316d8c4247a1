import { attachVoice } from '../../core/device/voice'
import { html, type Markup } from '../../core/html'
import { type FormPage, formPage } from '../../core/lists/form-page'
import { mountListSearch } from '../../core/lists/search'
import { $ } from '../../core/page'
import { crew, type Job } from '../context'
import { showChosen } from '../files'
import { phaseOf } from './phase'

/** What the forms of the site have in common: their page, their way back, pictures and dictation. */
export function mountSiteForm(
  name: 'dr' | 'cr',
  list: string,
  label: string,
  open: () => void,
  submit: () => unknown,
): FormPage {
  mountListSearch({ listId: list, placeholder: 'Filter…' })
  const form = $<HTMLFormElement>(`${name}-form`)!
  const page = formPage({ formId: form, label, backLabel: 'Back to list', btnClass: 'cat-add', btnStyle: '' })!
  $(`${list}-searchbar`)!.append(page.addBtn)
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

export function photosOf(name: 'dr' | 'cr'): File[] {
  return [...($<HTMLInputElement>(`${name}-photos`)!.files ?? [])]
}

export function resetSiteForm(name: 'dr' | 'cr', job?: string): void {
  const select = $<HTMLSelectElement>(`${name}-project-sel`)!
  const chosen = job || select.value
  $<HTMLFormElement>(`${name}-form`)!.reset()
  select.value = chosen
  showChosen($(`${name}-chosen`)!, [])
}

/** The records of each job under its name, with the way to add one there. */
export function byJob(columns: number, label: string, none: string, rowsOf: (job: Job) => Markup[]): Markup {
  return html`${crew.ledJobs.map((job) => {
    const rows = rowsOf(job)
    return html`<tr class="grp-hd"><td colspan="${columns}"><div><span><b>${job.name}</b><small>${phaseOf(job)}${job.address && ` · ${job.address}`}</small></span>
      <button type="button" class="btn quiet icon-only" data-do="new" data-job="${job.id}" title="${label}" aria-label="${label} for ${job.name}"><i data-ic=add></i></button></div></td></tr>
      ${rows.length ? rows : html`<tr data-nohit><td colspan="${columns}">${none}</td></tr>`}`
  })}`
}
