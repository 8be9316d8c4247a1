import { makeButton } from '../core/label'
import { barOver } from '../core/lists/tools'
import { publish } from '../core/namespace'
import { $, showView } from '../core/page'

export interface SectionOptions {
  listId: string
  /** Candidates for the form behind the add button; the first on the page is taken. */
  revealIds?: string[]
  /** The button shows the panel around the form. */
  revealForm?: boolean
  addLabel?: string
  /** What the add button does in place of showing the form. */
  onAdd?: () => void
}

export interface SectionHandle {
  openForm?: () => void
  collapseForm?: () => void
}

interface Form extends HTMLElement {
  _backBar?: HTMLElement | null
}

declare module '../core/namespace' {
  interface Namespace {
    initSectionToolbars?: typeof initSectionToolbars
    mountSectionToolbar?: typeof mountSectionToolbar
  }
}

declare global {
  interface Window {
    /** They put the forms of estimates and recurring invoices into the place of their lists, and back. */
    __estReveal?: { openForm?: () => void; collapseForm?: () => void } | null
    __recReveal?: { openForm?: () => void; collapseForm?: () => void } | null
  }
}

const mounted = new WeakSet<Element>()

/** Gives the lists of a console the button that opens their form. It runs once a page. */
export function initSectionToolbars(): void {
  window.__invReveal = mountSectionToolbar({
    listId: 'invoices-body',
    revealIds: ['inv-builder'],
    addLabel: '+ New invoice',
  })
  mountSectionToolbar({
    listId: 'recent-invoices',
    addLabel: '+ New invoice',
    onAdd: () => showView('view-new-invoice'),
  })
  window.__estReveal = mountSectionToolbar({
    listId: 'est-list',
    revealIds: ['est-builder'],
    addLabel: '+ New estimate',
  })
  window.__expenseReveal = mountSectionToolbar({
    listId: 'exp-list',
    revealIds: ['c-exp-form', 'exp-form'],
    revealForm: true,
    addLabel: '+ New expense',
  })?.openForm
  window.__recReveal = mountSectionToolbar({
    listId: 'rec-list',
    revealIds: ['rec-form'],
    revealForm: true,
    addLabel: '+ New recurring',
  })
  mountSectionToolbar({
    listId: 'sr-list',
    revealIds: ['sr-form'],
    revealForm: true,
    addLabel: '+ New receipt',
  })
  mountSectionToolbar({
    listId: 'support-list',
    revealIds: ['sup-new-form'],
    revealForm: true,
    addLabel: '+ New request',
  })
}

/** List first: the form takes the list's place when it is asked for, with a way back above it. */
export function mountSectionToolbar(options: SectionOptions): SectionHandle | undefined {
  const { listId, revealIds = [], revealForm, addLabel, onAdd } = options
  const panel = $(listId)?.closest<HTMLElement>('.panel')
  if (!panel || mounted.has(panel)) return
  mounted.add(panel)
  const bar = barOver($(listId)!)
  const found = revealIds.map((id) => $<Form>(id)).find(Boolean)
  const form = revealForm ? found?.closest<Form>('.panel') : found
  if (!addLabel || !(form || onAdd)) return {}

  const add = makeButton(addLabel, 'cat-add')
  // It takes the end of the line from the export.
  bar.querySelector('.end')?.classList.remove('end')
  bar.append(add)
  if (!form) {
    add.addEventListener('click', onAdd!)
    return {}
  }
  const show = (open: boolean) => {
    add.classList.toggle('open', open)
    panel.hidden = open
    form.hidden = !open
    backBar(form, collapseForm).hidden = !open
  }
  const collapseForm = () => {
    const inForm = [form, form._backBar].some((part) => part?.contains(document.activeElement))
    show(false)
    // Whoever goes on by keyboard does so where they began.
    if (inForm) add.focus({ preventScroll: true })
    window.scrollTo(0, 0)
  }
  const openForm = () => {
    show(true)
    form._backBar?.scrollIntoView({ block: 'start' })
  }
  add.addEventListener('click', onAdd ?? openForm)
  show(false)
  return { openForm, collapseForm }
}

function backBar(form: Form, onBack: () => void): HTMLElement {
  if (form._backBar) return form._backBar
  const bar = document.createElement('div')
  bar.className = 'page-backbar'
  const button = makeButton('← Back to list', 'cat-back')
  button.addEventListener('click', onBack)
  bar.append(button)
  form.before(bar)
  form._backBar = bar
  return bar
}

publish({ initSectionToolbars, mountSectionToolbar })
