/*
 * Splits a view in two states: its usual content with an add button, or the section around the
 * form with a back bar. Both buttons go through `open` and `close`, which hide and restore the
 * section's siblings and then switch button, bar and section together.
 */
import { makeButton } from '../label'
import { $ } from '../page'

export interface FormPageOptions {
  formId: string | HTMLElement
  label?: string
  backLabel?: string
  btnClass?: string
  btnStyle?: string
}

export interface FormPage {
  open(): void
  close(): void
  addBtn: HTMLButtonElement
}

/**
 * A second call for a form in the same section gets the first page back, and its own options are
 * ignored.
 */
const pages = new WeakMap<Element, FormPage>()

/** Turns a create form inside a view into a page of its own behind an add button. */
export function formPage(options: FormPageOptions): FormPage | undefined {
  const { formId, label = '+ New', backLabel = 'Back', btnClass = 'btn' } = options
  const form = typeof formId === 'string' ? $(formId) : formId
  const view = form?.closest<HTMLElement>('.view')
  // The direct child of the view that holds the form, or the form itself if it is that child.
  const section = view && [...view.children].find((child): child is HTMLElement => child.contains(form))
  if (!view || !section) return
  const existing = pages.get(section)
  if (existing) return existing

  const addBtn = makeButton(label, btnClass)
  addBtn.style.cssText = options.btnStyle ?? 'margin-block-end: var(--s-4)'
  const bar = document.createElement('div')
  bar.className = 'page-backbar'
  const back = makeButton(`← ${backLabel}`, 'cat-back')
  bar.append(back)
  section.before(addBtn, bar)

  // Read afresh each time, so children added to the view later are hidden as well.
  const others = () =>
    [...view.children].filter(
      (child): child is HTMLElement => child instanceof HTMLElement && ![addBtn, bar, section].includes(child),
    )
  const show = (open: boolean) => {
    addBtn.hidden = open
    bar.hidden = !open
    section.hidden = !open
    // An inline `display: none` would keep the section out of sight even when it is no longer
    // `hidden`.
    if (open) section.style.display = ''
  }
  const page: FormPage = {
    addBtn,
    open() {
      for (const other of others()) {
        // Opening twice must not overwrite the first note with 'none'. A sibling with 'flex' notes
        // 'flex'; one without an inline value notes '__', which `close` turns back into ''.
        other.dataset.fp ??= other.style.display || '__'
        other.style.display = 'none'
      }
      show(true)
      view.scrollIntoView({ block: 'start' })
      // Comes after `show(true)`, as a field in a hidden section takes no focus.
      section.querySelector<HTMLElement>('input:not([type="hidden"]), select, textarea')?.focus({ preventScroll: true })
    },
    close() {
      for (const other of others()) {
        // Without a note it was not hidden by `open`, so its display is left alone.
        if (other.dataset.fp === undefined) continue
        other.style.display = other.dataset.fp === '__' ? '' : other.dataset.fp
        delete other.dataset.fp
      }
      show(false)
      window.scrollTo(0, 0)
    },
  }
  back.addEventListener('click', () => {
    page.close()
    addBtn.focus({ preventScroll: true })
  })
  addBtn.addEventListener('click', page.open)
  pages.set(section, page)
  show(false)
  return page
}
