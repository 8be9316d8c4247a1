import { readFileSync } from 'node:fs'
import { dirname, resolve } from 'node:path'
import type { Plugin } from 'vite'

const INCLUDE = /^([ \t]*)<!-- include (\S+)(?: with (\S+) for (\S+))? -->/gm

/**
 * Puts the markup of a view into a page: `<!-- include ../src/sales/invoices/list.html -->`, relative to the including file.
 * `<!-- include ./form.html with acu- for cu- -->` gives its ids another beginning.
 */
export function expandIncludes(markup: string, file: string, seen: (file: string) => void = () => {}): string {
  return markup.replace(INCLUDE, (_line, indent: string, path: string, begin: string, usual: string) => {
    const included = resolve(dirname(file), path)
    seen(included)
    const text = expandIncludes(readFileSync(included, 'utf8').trimEnd(), included, seen)
    const named = usual ? text.replaceAll(new RegExp(`\\b${usual}`, 'g'), begin) : text
    return named.replace(/^(?=.)/gm, indent)
  })
}

export function includes(): Plugin {
  const files = new Set<string>()
  return {
    name: 'includes',
    buildStart() {
      for (const file of files) this.addWatchFile(file)
    },
    transformIndexHtml: {
      order: 'pre',
      handler: (markup, context) => expandIncludes(markup, context.filename, (file) => files.add(file)),
    },
  }
}
