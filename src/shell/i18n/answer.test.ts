/*
 * Checks how judge sorts the service's answers into a text to show, nothing for now, or a stop.
 * The source is "Invoices" throughout the first table, so that word as the result means the
 * translation was turned down.
 */
import { expect, test } from 'vitest'
import { judge } from './answer'

/**
 * Builds a body in the service's shape. Its responseStatus is separate from the HTTP status and
 * may be a number or a string.
 */
const said = (translatedText: string, responseStatus: number | string = 200) => ({
  responseStatus,
  responseData: { translatedText },
})

test.each([
  ['a translation', 200, said('Facturas'), 'es', { text: 'Facturas' }],
  ['the wrong script', 200, said('Invoices!'), 'ru', { text: 'Invoices' }],
  ['the right script', 200, said('Счета'), 'ru', { text: 'Счета' }],
  ['Chinese', 200, said('发票'), 'zh', { text: '发票' }],
  ['too long a text', 200, said('query length limit exceeded', '403'), 'es', { text: 'Invoices' }],
  ['a spent allowance', 200, said('MYMEMORY WARNING: YOU USED ALL AVAILABLE FREE TRANSLATIONS', 429), 'es', 'stop'],
  ['a spent allowance that claims success', 200, said('MyMemory warning: …'), 'es', 'stop'],
  ['too many requests', 429, null, 'es', 'stop'],
  ['a refusal', 403, said('Facturas'), 'es', 'stop'],
  ['a broken service', 500, null, 'es', 'nothing'],
  ['an empty answer', 200, said(''), 'es', 'nothing'],
  ['no answer at all', 200, null, 'es', 'nothing'],
])('%s', (_case, status, body, language, answer) => expect(judge(status, body, 'Invoices', language)).toEqual(answer))

// Every run of digits in the source must turn up: 1, 180, 00, 17 and 2026. With "12 dic" the 17 is
// missing, so the source is kept.
test.each([
  ['$1,180.00 paid Dec 17, 2026', '1.180,00 $ pagados el 17 dic 2026', true],
  ['$1,180.00 paid Dec 17, 2026', '1.180,00 $ pagados el 12 dic 2026', false],
])('%s: %s', (source, text, right) => {
  expect(judge(200, said(text), source, 'es')).toEqual({ text: right ? text : source })
})
