import { labelOf } from '../../shell/side-menu'
import { packNamed } from './industries'

export interface PackSummary {
  /** "Worker → Cleaner" */
  relabels: string[]
  /** What the menu no longer offers. */
  hides: string[]
  roles: string[]
  /** How many expense categories it starts with. */
  cats: number
}

/** What choosing an industry changes. */
export function packSummary(code: string): PackSummary {
  const { terms = {}, hide = [], presets, expenseCats = [] } = packNamed(code) ?? {}
  return {
    relabels: relabels(terms),
    hides: [...new Set(hide.map(nameOfView))].filter(Boolean),
    roles: presets?.roles ?? [],
    cats: expenseCats.length,
  }
}

/** One entry a word: neither its small form nor a plural beside its singular. */
export function relabels(terms: Record<string, string>): string[] {
  return Object.entries(terms)
    .filter(([word, own]) => /^[A-Z]/.test(word) && word !== own && !(word.endsWith('s') && word.slice(0, -1) in terms))
    .map(([word, own]) => `${word} → ${own}`)
}

function nameOfView(view: string): string {
  const link = document.querySelector(`.side-menu [data-view="${CSS.escape(view)}"]`)
  return (
    labelOf(link) ||
    view
      .replace(/^view-/, '')
      .replace(/^team-/, '')
      .replaceAll('-', ' ')
  )
}
