import { expect, test } from 'vitest'
import * as areas from './phrase-files'

const valuesIn = (text: string): string[] => text.match(/\{\w\}|#/g) ?? []

test.each(Object.entries(areas))(
  'every language has every phrase of %s, with its values and no blank around it',
  async (_area, files) => {
    const all = Object.keys((await files.de()).phrases).sort()
    for (const [language, load] of Object.entries(files)) {
      const { phrases } = await load()
      expect(Object.keys(phrases).sort(), language).toEqual(all)
      const odd = Object.entries(phrases).filter(([english, text]) => {
        const known = valuesIn(english)
        const hasBlank = text !== text.trim() && english === english.trim()
        return !text || hasBlank || valuesIn(text).some((value) => !known.includes(value))
      })
      expect(odd, language).toEqual([])
    }
  },
)
