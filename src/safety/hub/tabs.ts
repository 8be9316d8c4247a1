import { type FormPage, formPage } from '../../core/lists/form-page'
import { $ } from '../../core/page'
import { speakTrade } from '../wording'

interface Tab {
  panel: string
  form?: { id: string; label: string }
}

const TABS: Record<string, Tab> = {
  incidents: { panel: 'incident-panel', form: { id: 'inc-form', label: '➕ Log an incident' } },
  talks: { panel: 'si-panel', form: { id: 'si-form', label: '➕ New toolbox talk / checklist' } },
  flha: { panel: 'flha-panel' },
}

const pages = new Map<string, FormPage>()

/** One kind of records at a time, each with its list and, behind a button, its form. */
export function wireTabs(): void {
  for (const [name, { form }] of Object.entries(TABS)) {
    if (!form) continue
    const page = formPage({ formId: form.id, label: form.label, backLabel: 'Back to list', btnClass: 'cat-add quiet' })!
    speakTrade(page)
    pages.set(name, page)
  }
  $('safety-tabs')!.addEventListener('click', ({ target }) => {
    const chosen = (target as Element).closest<HTMLElement>('[data-tab]')
    if (!chosen) return
    open(chosen.dataset.tab!)
  })
  open('incidents')
}

/** Where the person is still looking at the form, what was saved there shows a moment later in its list. */
export function backToList(name: 'incidents' | 'talks'): void {
  const page = pages.get(name)
  setTimeout(() => page?.addBtn.hidden && page.close(), 900)
}

function open(name: string): void {
  for (const tab of $('safety-tabs')!.querySelectorAll<HTMLButtonElement>('[data-tab]')) {
    tab.ariaPressed = String(tab.dataset.tab === name)
    tab.disabled = false
  }
  for (const [other, { panel }] of Object.entries(TABS)) {
    $(panel)!.hidden = other !== name
    const page = pages.get(other)
    if (page) page.addBtn.hidden = other !== name
  }
}
