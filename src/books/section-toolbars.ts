import { makeButton } from '../core/label'
import { mountListSearch } from '../core/lists/search'
import { publish } from '../core/namespace'
import { $ } from '../core/page'

export interface SectionOptions {
  listId: string
  /** Candidates for the form behind the add button; the first on the page is taken. */
  revealIds?: string[]
  /** The button shows the panel around the form. */
  revealForm?: boolean
  addLabel?: string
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

const mounted = new WeakSet<Element>()

/** Gives the lists of a console their search and the button that opens their form. */
export function initSectionToolbars(): void {
  window.__invReveal = mountSectionToolbar({
    listId: 'invoices-body',
    revealIds: ['inv-builder'],
    addLabel: '+ New invoice',
  })
  const expenses = { listId: 'exp-list', revealIds: ['c-exp-form'], revealForm: true, addLabel: '+ New expense' }
  window.__expenseReveal = mountSectionToolbar(expenses)?.openForm
}

/** List first: the form takes the list's place when it is asked for, with a way back above it. */
function mountSectionToolbar(options: SectionOptions): SectionHandle | undefined {
  const { listId, revealIds = [], revealForm, addLabel } = options
  const panel = $(listId)?.closest<HTMLElement>('.panel')
  if (!panel || mounted.has(panel)) return
  mounted.add(panel)
  // A list that already has a search keeps it.
  mountListSearch({ listId, placeholder: 'Search…' })
  const found = revealIds.map((id) => $<Form>(id)).find(Boolean)
  const form = revealForm ? found?.closest<Form>('.panel') : found
  if (!form || !addLabel) return {}

  const add = makeButton(addLabel, 'cat-add')
  const bar = $(`${listId}-searchbar`)
  // It takes the end of the line from the export.
  bar?.querySelector('.end')?.classList.remove('end')
  bar?.append(add)
  const show = (open: boolean) => {
    add.classList.toggle('open', open)
    panel.hidden = open
    form.hidden = !open
    backBar(form, collapseForm).hidden = !open
  }
  const collapseForm = () => {
    show(false)
    window.scrollTo(0, 0)
  }
  const openForm = () => {
    show(true)
    form._backBar?.scrollIntoView({ block: 'start' })
  }
  add.addEventListener('click', openForm)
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
