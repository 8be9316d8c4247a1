import type { Plugin } from 'vite'
import { keysOf } from '../src/shell/i18n/own-text.ts'

const ENTITIES: Record<string, string> = {
  '&amp;': '&',
  '&lt;': '<',
  '&gt;': '>',
  '&quot;': '"',
  '&#39;': "'",
  '&nbsp;': ' ',
}
/** Stands for a value in the middle of a text: a count, the ending of a plural, or nothing. */
const VALUE = '\u0001'
const FILLINGS = ['#', 's', '']

/** Lists the texts of the finished pages and scripts: only these may be sent to the public translation service. */
export function ownTexts(): Plugin {
  return {
    name: 'own-texts',
    apply: 'build',
    enforce: 'post',
    generateBundle: {
      order: 'post',
      handler(_options, bundle) {
        const keys = new Set<number>()
        const add = (text: string) => {
          for (const piece of piecesOf(text)) for (const key of fill(piece).flatMap(keysOf)) keys.add(key)
        }
        for (const file of Object.values(bundle)) {
          // What we have translated ourselves stands in the pages, too.
          if (file.fileName.includes('languages/')) continue
          if (file.type === 'chunk') walk(this.parse(file.code), add)
          else if (file.fileName.endsWith('.html')) add(String(file.source))
        }
        const source = JSON.stringify([...keys].sort((one, other) => one - other))
        this.emitFile({ type: 'asset', fileName: 'own-texts.json', source })
      },
    },
  }
}

/** What stands between the tags. */
function piecesOf(markup: string): string[] {
  const pieces = markup.split(/<[^>]*>/).map((piece) => piece.replace(/&[#\w]+;/g, (sign) => ENTITIES[sign] ?? sign))
  return pieces.filter((piece) => /[a-z]/i.test(piece))
}

function fill(text: string): string[] {
  const [first = '', ...rest] = text.split(VALUE)
  // A sentence with so many values is hardly ever a text that somebody translates.
  if (rest.length > 4) return []
  return rest.reduce((begun, part) => begun.flatMap((one) => FILLINGS.map((filling) => one + filling + part)), [first])
}

interface Node {
  type?: string
  value?: unknown
  quasis?: { value: { cooked?: string | null; raw: string } }[]
}

function walk(node: unknown, add: (text: string) => void): void {
  if (!node || typeof node !== 'object') return
  const { type, value, quasis } = node as Node
  if (type === 'Literal' && typeof value === 'string') add(value)
  if (type === 'TemplateLiteral') add(quasis!.map((quasi) => quasi.value.cooked ?? quasi.value.raw).join(VALUE))
  for (const child of Object.values(node)) {
    if (Array.isArray(child)) for (const one of child) walk(one, add)
    else if (child && typeof child === 'object') walk(child, add)
  }
}
