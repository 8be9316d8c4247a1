import { readFileSync } from 'node:fs'
import { dirname, resolve } from 'node:path'
import type { Plugin } from 'vite'

const INCLUDE = /^([ \t]*)<!-- include (\S+)(?: with (\S+) for (\S+))?( later)? -->/gm
const VIEW = /^(<section class="view[^>]*>)(.*)(<\/section>)$/s

/**
 * Puts the markup of a view into a page: `<!-- include ../src/sales/invoices/list.html -->`, relative to the including file.
 * `<!-- include ./form.html with acu- for cu- -->` gives its ids another beginning. With `later` at its end a view keeps its contents
 * as text, which the browser passes over, until the first view stands: see src/core/whole-page.ts.
 */
export function expandIncludes(markup: string, file: string, seen: (file: string) => void = () => {}): string {
  const put = (_line: string, indent: string, path: string, begin?: string, usual?: string, later?: string) => {
    const included = resolve(dirname(file), path)
    seen(included)
    const text = expandIncludes(readFileSync(included, 'utf8').trimEnd(), included, seen)
    const named = usual ? text.replaceAll(new RegExp(`\\b${usual}`, 'g'), begin!) : text
    const held = later ? named.replace(VIEW, '$1<script type="text/html">$2</script>$3') : named
    return held.replace(/^(?=.)/gm, indent)
  }
  return markup.replace(INCLUDE, put)
}

export function includes(): Plugin {
  return {
    name: 'includes',
    transform: {
      filter: { id: /\.html$/ },
      handler(markup, page) {
        return { code: expandIncludes(markup, page, (file) => this.addWatchFile(file)), map: null }
      },
    },
  }
}
