import { draw, html } from '../../core/html'
import { getLang } from '../../core/language'
import { pageLanguage } from './choice'
import { LANGS } from './dictionary'
import { GLOBE } from './globe'

type Choose = (language: string) => void

/** A page of the public site has slots for the picker; everywhere else it floats in the corner. */
export function placePicker(choose: Choose): void {
  const slots = document.querySelectorAll('.sf-langslot, .sn-langslot')
  for (const slot of slots) {
    if (!slot.querySelector('.wf-langsel')) slot.append(makePicker(choose, slot.matches('.sf-langslot')))
  }
  if (slots.length || document.querySelector('.wrenfold-langbox')) return
  const box = document.createElement('div')
  box.className = 'wrenfold-langbox'
  box.dataset.noTr = ''
  box.append(makePicker(choose, false))
  document.body.append(box)
}

export function showChoice(language: string): void {
  for (const picker of document.querySelectorAll<HTMLSelectElement>('.wf-langsel')) picker.value = language
}

function makePicker(choose: Choose, dark: boolean): HTMLElement {
  const frame = document.createElement('span')
  frame.className = 'wf-lang'
  // The label is what people see of an option: not every device has a picture for the sign in its text.
  draw(
    frame,
    html`${GLOBE}<select class="wf-langsel${dark && ' dark'}" data-no-tr aria-label="Language">${Object.entries(
      LANGS,
    ).map(([code, name]) => html`<option value="${code}" label="${name}">🌐 ${name}</option>`)}</select>`,
  )
  const picker = frame.lastElementChild as HTMLSelectElement
  picker.value = getLang()
  picker.addEventListener('change', () => {
    const language = picker.value
    const better = betterPage(language)
    choose(language)
    if (better) window.location.href = better
  })
  return frame
}

/** The same page written in the language; for a French page also its English twin, since translation starts from English. */
function betterPage(language: string): string | null {
  if (language === pageLanguage) return null
  return twin(language) ?? (pageLanguage.startsWith('fr') ? twin('en') : null)
}

function twin(language: string): string | null {
  const link = document.querySelector<HTMLLinkElement>(`link[rel="alternate"][hreflang="${language}"]`)
  const here = window.location.href.split('#')[0]
  return link && link.href.split('#')[0] !== here ? link.href : null
}
