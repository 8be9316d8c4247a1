import { getLang, isLanguage, keepChoice } from '../../core/language'
import { $ } from '../../core/page'
import { throughout } from '../../core/whole-page'
import { needsNoTranslation, pageLanguage } from './choice'
import { DICT, LANGS, textOf } from './dictionary'
import './letter'
import { loadPhrases } from './own'
import { placePicker, showChoice } from './picker'
import { applyTerminology, autoTranslate, paint, tryAgain, watchPage } from './translator'

const WrenfoldI18n = {
  t: (key: string, language: string = getLang()): string => textOf(key, language),
  apply,
  setLang,
  getLang,
  autoTranslate,
  LANGS,
  DICT,
}

declare global {
  interface Window {
    WrenfoldI18n?: typeof WrenfoldI18n
  }
}

/** Puts the dictionary's texts into every element that carries a key. */
function apply(asked: string = getLang()): void {
  const language = isLanguage(asked) ? asked : 'en'
  document.documentElement.lang = language === 'en' ? pageLanguage : language
  for (const element of document.querySelectorAll<HTMLElement>('[data-i18n]')) {
    element.textContent = textOf(element.dataset.i18n!, language) || element.textContent
  }
  for (const field of document.querySelectorAll<HTMLInputElement>('[data-i18n-ph]')) {
    field.placeholder = textOf(field.dataset.i18nPh!, language) || field.placeholder
  }
  const select = $<HTMLSelectElement>('lang-select')
  if (select) select.value = language
}

/** Makes a language the person's choice, here and on every later page. */
function setLang(language: string): void {
  keepChoice(language)
  tryAgain()
  apply(language)
  applyTerminology()
  window.dispatchEvent(new Event('wrenfold:langchange'))
}

function start(): void {
  window.WrenfoldI18n = WrenfoldI18n
  window.addEventListener('wrenfold:langchange', () => {
    const language = getLang()
    showChoice(language)
    if (!needsNoTranslation(language)) paint(language)
    void translate()
  })
  window.addEventListener('wrenfold:phrases', translate)
  placePicker(setLang)
  // Once more for slots that the page's own scripts add while it starts.
  setTimeout(() => placePicker(setLang))
  throughout(() => {
    apply()
    // It may have put its texts over the words of the business's trade. In views those come back by themselves.
    for (const menu of document.querySelectorAll('.side-menu')) applyTerminology(menu)
  })
  if (!needsNoTranslation(getLang())) void translate()
  watchPage()
}

/** With our own translations first: only what they lack is asked for elsewhere. */
async function translate(): Promise<void> {
  await loadPhrases(getLang())
  await autoTranslate()
}

start()
