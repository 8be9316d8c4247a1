/**
 * Translations by their English text. In it stand "#" for a figure, "{d}" for a day or a time and "{0}" for a value that may
 * be anything or nothing. A translation names them again, in its own order; its first "#" is the first of the English.
 *
 * Where a word means several things, its place comes first: "state: Open" is the "Open" of a pill or a filter.
 */
export type Phrases = Record<string, string>

const VALUE = /\{\w+\}/g
/** A number or a sign in front and a count, an arrow or a colon behind belong to the place where a text stands. */
const DRESSED = /^((?:\d+\. )?[^\p{L}\p{N}("“{]*)(.+?)((?: ?(?:[→✓▾*…:—·⭐]|\(\d+\)))*)$/su
const BETWEEN_SENTENCES = /((?<=[.!?]) | — )/

/** Our own translation of a text in its place. A label is surely the page's own; any other text may be somebody's. */
export type Phrasebook = (text: string, isLabel?: boolean, place?: string) => string | undefined

/** Looks texts of a page up: thousands of them, of which most come again and again. */
export function phrasebook(phrases: Iterable<readonly [string, string]>): Phrasebook {
  const whole = new Map(phrases)
  const patterns = [...whole]
    .map(([english, text]) => [numbered(english), numbered(text)] as const)
    .filter(([english]) => english.search(VALUE) >= 0)
    .sort(([one], [other]) => lettersIn(other) - lettersIn(one))
    .map(([english, text]) => ({
      english: matcher(english),
      values: english.match(VALUE)!,
      text,
      isLoose: isLoose(english),
    }))
  const known = new Map<string, string | undefined>()

  function look(text: string, place = ''): string | undefined {
    const asked = `${place}: ${text}`
    if (!known.has(asked)) known.set(asked, find(text.replace(/[\n\t ]+/g, ' '), place))
    return known.get(asked)
  }

  const word = (text: string, place: string) => whole.get(`${place}: ${text}`) ?? whole.get(text)
  const find = (text: string, place: string) =>
    word(text, place) ?? filled(text) ?? undressed(text, place) ?? inParts(text, place)

  function filled(text: string, isLabel = false): string | undefined {
    for (const { english, values, text: own, isLoose } of patterns) {
      if (isLoose !== isLabel) continue
      const [, ...found] = english.exec(text) ?? []
      if (!found.length) continue
      const fillings = new Map(values.map((name, at) => [name, look(found[at]!) ?? found[at]!]))
      return own.replace(VALUE, (name) => fillings.get(name) ?? name)
    }
  }

  function undressed(text: string, place: string): string | undefined {
    const [, before, words, after] = DRESSED.exec(text) ?? []
    const own = words && (before || after) && (word(words, place) ?? filled(words))
    return own ? before + own + after : undefined
  }

  /** Facts in a row each by itself. Sentences only when all of them are ours: others may be somebody's message. */
  function inParts(text: string, place: string): string | undefined {
    const facts = text.split(' · ')
    if (facts.length > 1) {
      const own = facts.map((fact) => look(fact, place))
      return own.some(Boolean) ? facts.map((fact, at) => own[at] ?? fact).join(' · ') : undefined
    }
    const parts = text.split(BETWEEN_SENTENCES)
    if (parts.length < 2) return undefined
    const own = parts.map((part, at) => (at % 2 ? part : look(part, place)))
    return own.includes(undefined) ? undefined : own.join('')
  }

  return (text, isLabel, place) => look(text, place) ?? (isLabel ? filled(text, true) : undefined)
}

function numbered(text: string): string {
  let figures = 0
  return text.replace(/#/g, () => `{n${figures++}}`)
}

/** One word beside anything at all, as in "Open {0}", may be what somebody called a job. */
const isLoose = (english: string) =>
  /\{\d\}/.test(english) && english.replace(VALUE, '').match(/\p{L}+|[:,]/gu)!.length < 2

const lettersIn = (english: string) => english.replace(VALUE, '').length

const FIGURE = '([^ ]*\\d[^ ]*)'
const DAY = '((?=.*\\d)[^ ]+(?: [^ ]+){0,4})'

function matcher(english: string): RegExp {
  const literal = english.replace(/[.*+?^$()|[\]\\]/g, '\\$&')
  const matching = (name: string) => (name[1] === 'n' ? FIGURE : name === '{d}' ? DAY : '(.*?)')
  return new RegExp(`^${literal.replace(VALUE, matching)}$`, 's')
}
