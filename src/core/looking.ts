// Somebody who may only look: a viewer of a bookkeeping firm in a client's books. The database refuses whatever they would change;
// here they aren't offered it.

const { dataset } = document.documentElement

export const onlyLooks = () => dataset.looks !== undefined

/** What shows, narrows, leads on, prints or saves a copy, by its `data-do`. */
const SHOWS = new Set(
  `actions alerts all back certificate close csv day download drawing estimate-actions export filter find fold follow history
  invoice-actions job-photo job-record less menu month more older open person photo preview prev print print-report proof readAgain
  receipt refresh register report run service-photo service-record settings show signatures sort state statement tab view
  visit-record`.split(/\s+/),
)
/** What else changes something, whatever it is called. */
const CHANGES = `#view-warehouse :is([data-tab=record], [data-tab=transfer]), .lines :is(input, select, button), .cat-add, .ai-scan, .ai-draft,
  .danger, form .btn:not([data-do]), #bt-create, #bt-details-btn, #rates-preset, #refby-save, label:has(> [type=file])`
/** Fields whose form has lost its button: they only tell how things stand. */
const FIELDS = `form:has(.btn:not([data-do])) :is(input, select, textarea):not(#rates-trade), #refby-code, #mo-q-vendor, #wo-q-customer, #wh-all,
  :is(#jd-stage, #biz-papers, #mkt-area, #bt-list, #bt-exp-list, #ot-panel, #view-warehouse td) :is(input, select, textarea), #auto-lunch`
/** Forms that begin something new tell nothing. */
const BEGINS = '#wt-form, #mat-form, #users-form, #tax-form, #term-form, #expcat-form, #del-new, #sup-detail form'

/** From now on this page takes away what would be refused, also from what is drawn later. The person's own account stays theirs. */
export function lookOnly(): void {
  dataset.looks = ''
  const main = document.querySelector('.main')!
  for (const link of document.querySelectorAll('.side-menu [data-newproject]')) link.closest('li')?.remove()
  new MutationObserver(() => tidy(main)).observe(main, {
    childList: true,
    subtree: true,
    attributeFilter: ['disabled', 'hidden'],
  })
  tidy(main)
}

function tidy(main: Element): void {
  for (const thing of main.querySelectorAll('[data-drag]')) thing.removeAttribute('data-drag')
  const controls = `.view:not(#view-account) :is([data-do], ${CHANGES}, ${FIELDS}, ${BEGINS})`
  for (const control of main.querySelectorAll<HTMLElement>(controls)) {
    const { do: act } = control.dataset
    if (act !== undefined && SHOWS.has(act) && !control.matches(CHANGES)) continue
    // A choice or a tick also says how things stand.
    if (control.matches('select, input, textarea')) {
      if (!(control as HTMLInputElement).disabled) (control as HTMLInputElement).disabled = true
    } else if (!control.hidden) control.hidden = true
  }
}
