/*
 * Checks that `lineText` finds the name and the detail of a line whichever form wrote it, one case
 * for each way of filling the fields.
 */
import { expect, test } from 'vitest'
import { lineText, type StoredLine } from './lines'

/**
 * The name keeps its outer blanks, but they don't count when it is compared: "Paint " with "Paint"
 * leaves no detail.
 */
const CASES: [writer: string, line: StoredLine, name: string, detail: string][] = [
  ['invoice form', { desc: 'Paint', description: '' }, 'Paint', ''],
  ['invoice form', { desc: 'Paint', description: ' Two coats\n' }, 'Paint', 'Two coats'],
  ['invoice form, an amount alone', { desc: '', description: 'Two coats' }, '', 'Two coats'],
  ['estimate form', { item: 'Paint', desc: 'Two coats' }, 'Paint', 'Two coats'],
  ['estimate form, no detail', { item: 'Paint ', desc: 'Paint' }, 'Paint ', ''],
  ['change order', { desc: 'Change order — Shed', description: 'Change order — Shed' }, 'Change order — Shed', ''],
  ['older document', { desc: 'Paint', tax: 5 }, 'Paint', ''],
  ['nothing', { item: null, desc: null }, '', ''],
]

test.each(CASES)('%s: %o', (_writer, line, name, detail) => expect(lineText(line)).toEqual({ name, detail }))
