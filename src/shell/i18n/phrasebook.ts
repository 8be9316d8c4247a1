import { figure, fmtCount, writeFor } from '../../core/format'
import { digitsIn } from '../../core/money'
import { dayIn } from './days'

/**
 * Translations by their English text. In it stand "#" for a figure, "{d}" for a day or a time, "{p}", "{q}" and "{r}" for
 * names that people gave, such as Bill or June, and "{0}" for a value that may be anything or nothing. A translation names them
 * again, in its own order; its first "#" is the first of the English.
 *
 * What follows the first figure has a form for each: "[tâche|tâches]", in Russian "[задача|задачи|задач]".
 *
 * Where a word means several things, its place comes first: "state: Open" is the "Open" of a pill or a filter. Behind
 * "written: " stands a whole text that the application puts into records, among what people write.
 */
export type Phrases = Record<string, string>

/** What stands in the place of a name that nobody has given. */
export const NAMELESS = new Set(
  'Worker,(removed worker),Crew,Crew row,Field,Unassigned,Customer,Client,Job,Visit,Service visit,Task,Work order,Note,As before,The job it is on now'.split(
    ',',
  ),
)
/** The same in the middle of a sentence. Alone the further ones may be what somebody wrote. */
const NAMELESS_WITHIN = new Set([
  ...NAMELESS,
  ..."the site,this job,recurring,the client,the customer,this customer,customer,the work,extra work,work order,the warehouse,field,visit,this visit,another visit,this request,this invoice,this estimate,expense,General / today's route,Office,You,Somebody,Crew member,This crew member,This worker,this Team person,Your employer,Your company".split(
    ',',
  ),
])

const VALUE = /\{\w+\}/g
const NAME = /^\{[p-r]\}$/
/** A day may end with a point of its own: “25. Dez.”, “2026 г.” */
const BEFORE_POINT = /(\{\w+\})(\.?)/g
const FORMS = /\[([^[\]]*\|[^[\]]*)\]/g
/** Where a language has no form of its own for a number, the last one holds. Russian counts fractions as it counts two. */
const FORM_OF: Record<Intl.LDMLPluralRule, number> = { zero: 0, one: 0, two: 1, few: 1, other: 1, many: 2 }
/** A number or a sign in front and a count, a currency, an arrow or a colon behind belong to the place where a text stands. */
const DRESSED = /^((?:\d+\. )?[^\p{L}\p{N}("“{]*)(.+?)( — [A-Z]{3} \S+|(?:\s?(?:[→↓✓▾*…:—·⭐]|\((?:\d+|\p{Sc})\)))*)$/su
/** No text of ours is as long. In one that somebody wrote, each value could begin and end at thousands of places. */
const LONGEST = 1000
/** The server looks texts up for years. */
const MOST_KNOWN = 5000
/** In markup a line begins with blanks. */
const BETWEEN_LINES = /(\n+)(?=\S)/
const BETWEEN_PARAGRAPHS = /(\n\n+)(?=\S)/
const BETWEEN_SENTENCES = /((?<=[.!?]) | — | · )/
/** A day may have points of its own that end no sentence: “expired 3. Dez. 2026”. */
const BETWEEN_PARTS = /( — | · )/
const BETWEEN_WORDS = /(, )/
const COLONS: Record<string, string> = { fr: '\u00a0:', zh: '：' }

/** Our own translation of a text in its place. A label is surely the page's own; any other text may be somebody's. */
export type Phrasebook = (text: string, isLabel?: boolean, place?: string) => string | undefined

/** Looks texts of a page up: thousands of them, of which most come again and again. */
export function phrasebook(phrases: Iterable<readonly [string, string]>, language: string): Phrasebook {
  const whole = new Map(phrases)
  const numbers = new Intl.PluralRules(language)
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
    const paragraphs = () => sentences(text, place, BETWEEN_PARAGRAPHS)
    if (text.length > LONGEST) return paragraphs() ?? lines(text, place, true)
    if (known.size > MOST_KNOWN) known.clear()
    const asked = `${place}: ${text}`
    if (!known.has(asked)) {
      const flat = text.replace(/[\n\t ]+/g, ' ')
      known.set(asked, lines(text, place) ?? paragraphs() ?? find(flat, place) ?? lines(text, place, true))
    }
    return known.get(asked)
  }

  /** Lines that code has put under each other, when each is ours. The first may name what the others are about. */
  function lines(text: string, place: string, hasName = false): string | undefined {
    const parts = text.split(BETWEEN_LINES)
    if (parts.length < 2) return undefined
    const own = parts.map((part, at) =>
      at % 2 ? part : (look(part, place) ?? (hasName && at === 0 ? part : undefined)),
    )
    return own.includes(undefined) ? undefined : own.join('')
  }

  const word = (text: string, place: string) => whole.get(`${place}: ${text}`) ?? whole.get(text)
  // Sentences first: a value would take all that stands before it.
  const find = (text: string, place: string) =>
    word(text, place) ??
    sentences(text, place) ??
    sentences(text, place, BETWEEN_PARTS) ??
    undressed(text, (words) => word(words, place)) ??
    filled(text) ??
    undressed(text, filled) ??
    facts(text, place) ??
    dayIn(text, language) ??
    sentences(text, place, BETWEEN_WORDS)

  function filled(text: string, isLabel = false): string | undefined {
    for (const { english, values, text: own, isLoose } of patterns) {
      if (isLoose !== isLabel) continue
      const [, ...found] = english.exec(text) ?? []
      if (!found.length) continue
      const fillings = new Map(
        values.map((name, at) => {
          const value = found[at]!
          const isName = NAME.test(name) && !NAMELESS_WITHIN.has(value)
          const own = isName ? value : look(value)
          return [name, own ?? (name[1] === 'n' ? figureIn(value, language) : value)]
        }),
      )
      const count = Number(digitsIn(found[values.indexOf('{n0}')] ?? '', Infinity, language) ?? undefined)
      const form = FORM_OF[numbers.select(count)]
      const inForm = own.replace(
        FORMS,
        (_all, forms: string) =>
          forms
            .split('|')
            .slice(0, form + 1)
            .at(-1)!,
      )
      return inForm.replace(BEFORE_POINT, (_all, name: string, point: string) => {
        const value = fillings.get(name) ?? name
        return value.endsWith('.') ? value : value + point
      })
    }
  }

  function undressed(text: string, say: (words: string) => string | undefined): string | undefined {
    const [, before, words, after] = DRESSED.exec(text) ?? []
    const own = words && (before || after) && say(words)
    return own ? before + own + after.replace(':', COLONS[language] ?? ':') : undefined
  }

  /** Facts in a row, each by itself. Among them may be names. */
  function facts(text: string, place: string): string | undefined {
    const all = text.split(' · ')
    const own = all.length > 1 ? all.map((fact) => look(fact, place)) : []
    return own.some(Boolean) ? all.map((fact, at) => own[at] ?? fact).join(' · ') : undefined
  }

  /** Only when all of them are ours: others may be somebody's message. */
  function sentences(text: string, place: string, between = BETWEEN_SENTENCES): string | undefined {
    const parts = text.split(between)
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

/** One word beside anything at all, as in "Open {0}", may be what somebody called a job. Nobody calls one by a question. */
const isLoose = (english: string) =>
  /\{[\dp-r]\}/.test(english) && english.replace(VALUE, '').match(/\p{L}+|[:,?·“✓—(]/gu)!.length < 2

const lettersIn = (english: string) => english.replace(VALUE, '').length

/** Without decimals only an amount is surely English: "2,375" is more than two in German. */
const ENGLISH_FIGURE = /^([^\d.,]*)(\d{1,3}(?:,\d{3})+|\d+)(\.(?:\d{1,2}|\d+(?=%))|(?<=\p{Sc}[\d,]+))([^\d.,]*)$/u

/** A figure as the backend and stored lines write it, "$1,250.00", "$500", "2.5" or "9.975%", in another language. */
function figureIn(text: string, language: string): string {
  const [, before = '', whole, decimals, after = ''] = ENGLISH_FIGURE.exec(text) ?? []
  if (!whole) return text
  return writeFor(language, () => {
    const grouped = whole.includes(',') ? fmtCount(Number(whole.replaceAll(',', ''))) : whole
    return `${before}${grouped}${decimals && figure(`0${decimals}`).slice(1)}${after}`
  })
}

const FIGURE = '([^ \\d]*\\d[^ ]*)'
/** What ends with a colon is no day: “Paid to date: $500”. */
const DAY = '((?=[^·(]*\\d)[^ ·(]*[^ ·(:](?: [^ ·(]*[^ ·(:]){0,4})'

function matcher(english: string): RegExp {
  const literal = english.replace(/[.*+?^$()|[\]\\]/g, '\\$&')
  const matching = (name: string) => (name[1] === 'n' ? FIGURE : name === '{d}' ? DAY : '(.*?)')
  return new RegExp(`^${literal.replace(VALUE, matching)}$`, 's')
}
