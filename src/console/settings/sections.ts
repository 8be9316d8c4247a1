import { html } from '../../core/html'
import { keep, recall } from '../../core/memory'
import { publish } from '../../core/namespace'
import { $, hasView, showView } from '../../core/page'
import { suggest } from '../../core/suggestions'
import { lazyView } from '../../core/views'
import { findSettings, type Named } from './search'

declare module '../../core/namespace' {
  interface Namespace {
    showSetting?: typeof showSetting
  }
}

const settings = () => $('view-settings')!
const remembered = (bar: HTMLElement) => `wf_tab_${bar.dataset.tabs}`

/** Shows one section of the settings at a time, and one pane of those that have several. */
function wireSections(): void {
  for (const pane of settings().querySelectorAll<HTMLElement>('.tabpane:empty')) withoutPane(pane)
  if (!hasView('view-team-workers')) withoutSection($('s-team'))
  for (const bar of settings().querySelectorAll<HTMLElement>('.stabs')) {
    const first = bar.querySelector<HTMLElement>('[data-tab]')!.dataset.tab!
    showPane($(recall(remembered(bar)) ?? '') ?? $(first)!)
  }
  settings().addEventListener('click', (event) => {
    const { sset, tab } = (event.target as Element).closest<HTMLElement>('[data-sset], [data-tab]')?.dataset ?? {}
    if (sset) event.preventDefault()
    if (sset) showSection(sset)
    if (tab) showPane($(tab)!)
  })
  suggest($<HTMLInputElement>('set-find')!, {
    label: 'Settings',
    pause: 100,
    find: async (text) => (text ? findSettings(named(), text) : null),
    option: ({ label, section }) => html`${label}${section !== label && html`<small>${section}</small>`}`,
    none: 'No setting is called that.',
    choose({ element }, field) {
      field.value = ''
      lead(element)
    },
  })
}

export function showSection(id: string): void {
  for (const section of settings().querySelectorAll<HTMLElement>('.sset')) section.hidden = section.id !== id
  for (const link of settings().querySelectorAll<HTMLElement>('[data-sset]')) {
    if (link.dataset.sset !== id) link.removeAttribute('aria-current')
    else {
      link.ariaCurrent = 'true'
      bringIntoSight(link)
    }
  }
  bringIntoSight($(id)?.querySelector('.stabs [aria-pressed="true"]'))
}

/** Where there is no room for all of a list, it is a strip, and what was chosen may lie beside the screen. */
function bringIntoSight(chosen: Element | null | undefined): void {
  chosen?.scrollIntoView({ block: 'nearest', inline: 'center' })
}

function showPane(pane: HTMLElement): void {
  const section = pane.closest('.sset')!
  const bar = section.querySelector<HTMLElement>('.stabs')!
  for (const other of section.querySelectorAll<HTMLElement>('.tabpane')) other.hidden = other !== pane
  for (const chip of bar.querySelectorAll<HTMLElement>('[data-tab]')) {
    chip.ariaPressed = String(chip.dataset.tab === pane.id)
  }
  keep(remembered(bar), pane.id)
}

/** Opens the settings where this field is. */
export function showSetting(id: string): void {
  showView('view-settings')
  const field = $(id)
  if (field) open(field)
}

function open(element: Element): void {
  const pane = element.closest<HTMLElement>('.tabpane')
  if (pane) showPane(pane)
  showSection(element.closest('.sset')!.id)
}

function lead(element: HTMLElement): void {
  open(element)
  const control = (element as HTMLLabelElement).control ?? element
  if (control === element && !element.matches('button')) element.tabIndex = -1
  control.scrollIntoView({ block: 'center' })
  control.focus({ preventScroll: true })
}

/** Takes away what has nothing to show on this page: a pane, and with the last one its section. */
export function withoutPane(pane: HTMLElement | null): void {
  if (!pane) return
  const section = pane.closest<HTMLElement>('.sset')!
  const chip = section.querySelector(`[data-tab="${pane.id}"]`)!
  const bar = chip.parentElement!
  chip.remove()
  bar.hidden = bar.childElementCount < 2
  pane.remove()
  const left = section.querySelector<HTMLElement>('.tabpane')
  if (!left) withoutSection(section)
  else if (!pane.hidden) showPane(left)
}

function withoutSection(section: HTMLElement | null): void {
  if (!section) return
  settings().querySelector(`[data-sset="${section.id}"]`)!.closest('li')!.remove()
  section.remove()
}

/** All that can be set here, as it is called in the language and trade of the page. */
function named(): Named<HTMLElement>[] {
  const links = [...settings().querySelectorAll<HTMLElement>('[data-sset]')]
  return links.flatMap((link) => {
    const section = link.textContent!.trim()
    const entries = [...$(link.dataset.sset!)!.querySelectorAll<HTMLElement>('h2, label, button.btn[type="button"]')]
    return entries
      .filter((entry) => !entry.closest('[hidden]:not(.sset, .tabpane)'))
      .map((element) => ({
        element,
        section,
        label: element.textContent!.trim().replace(/\s+/g, ' '),
        about: (element.matches('h2') && element.closest('.panel, .empty')?.textContent) || '',
      }))
  })
}

publish({ showSetting })
// Somebody may choose a section before the settings have been read. The operator's have none.
lazyView('set-find', wireSections)
