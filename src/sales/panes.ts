import { $ } from '../core/page'

interface Form extends HTMLElement {
  _resetNew?: () => void
  _backBar?: HTMLElement | null
}

/** How the list's toolbar changes between the list and the form. */
export interface Reveal {
  openForm?: () => void
  collapseForm?: () => void
}

interface Parts {
  /** The body of the list's table. */
  list: string
  form: string
  /** The place for a single document. */
  single: string
  /** The field that a new document begins with. */
  first: string
  reveal: () => Reveal | null | undefined
}

/** A view of documents shows one of three: the list, the form or a single document. */
export function panesOf({ list, form: formId, single, first, reveal }: Parts) {
  const form = () => $<Form>(formId)
  const listPanel = () => $(list)?.closest<HTMLElement>('.panel')

  function showList(): void {
    leaveSingle()
    form()?._resetNew?.()
    const { collapseForm } = reveal() ?? {}
    if (collapseForm) collapseForm()
    else showOnly(listPanel())
    window.scrollTo(0, 0)
  }

  /** Shows the form with what `load` puts into it. */
  function showForm(load: () => void): void {
    leaveSingle()
    load()
    const { openForm } = reveal() ?? {}
    if (openForm) openForm()
    else showOnly(form())
    const top = form()?._backBar ?? form()
    top?.scrollIntoView({ block: 'start' })
    form()?.querySelector('h2')?.focus({ preventScroll: true })
  }

  /** The empty place for a single document. */
  function showSingle(): HTMLElement | null {
    const pane = $(single)
    pane?.replaceChildren()
    showOnly(pane)
    window.scrollTo(0, 0)
    return pane
  }

  function leaveSingle(): void {
    const pane = $(single)
    pane?.replaceChildren()
    if (pane) pane.hidden = true
  }

  function showOnly(shown: HTMLElement | null | undefined): void {
    for (const part of [listPanel(), form(), $(single)]) if (part) part.hidden = part !== shown
    const bar = form()?._backBar
    if (bar) bar.hidden = form() !== shown
  }

  /** The toolbar puts the form into the list's place by itself. */
  function answerAdd(): void {
    const pressed = ({ target }: Event) => (target as Element).closest('.cat-add')
    // An edit that was given up must not turn the next new document into a change of the old one.
    listPanel()?.addEventListener('click', (event) => void (pressed(event) && form()?._resetNew?.()), { capture: true })
    listPanel()?.addEventListener('click', (event) => pressed(event) && $(first)?.focus({ preventScroll: true }))
  }

  return { showList, showForm, showSingle, answerAdd }
}
