import { expect, test } from 'vitest'
import * as de from './phrases/de'
import * as es from './phrases/es'
import * as fr from './phrases/fr'
import * as hi from './phrases/hi'
import * as officeDe from './phrases/office/de'
import * as officeEs from './phrases/office/es'
import * as officeFr from './phrases/office/fr'
import * as officeHi from './phrases/office/hi'
import * as officeRu from './phrases/office/ru'
import * as officeZh from './phrases/office/zh'
import * as ru from './phrases/ru'
import * as zh from './phrases/zh'

const valuesIn = (text: string): string[] => text.match(/\{\w\}|#/g) ?? []

test.each([
  ['everywhere', { de, es, fr, hi, ru, zh }],
  ['in the office', { de: officeDe, es: officeEs, fr: officeFr, hi: officeHi, ru: officeRu, zh: officeZh }],
])('every language has every phrase %s, with its values and no blank around it', (_where, languages) => {
  const all = Object.keys(languages.de.phrases).sort()
  for (const [language, { phrases }] of Object.entries(languages)) {
    expect(Object.keys(phrases).sort(), language).toEqual(all)
    const odd = Object.entries(phrases).filter(([english, text]) => {
      const known = valuesIn(english)
      const hasBlank = text !== text.trim() && english === english.trim()
      return !text || hasBlank || valuesIn(text).some((value) => !known.includes(value))
    })
    expect(odd, language).toEqual([])
  }
})
