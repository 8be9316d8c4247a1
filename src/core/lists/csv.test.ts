/*
 * Pins down how cells are written in both CSV forms, above all which ones get an apostrophe in
 * front.
 */
import { expect, test } from 'vitest'
import { csvText, plainCsvText } from './csv'

test('every cell is quoted, and none runs as a formula', () => {
  for (const [cell, written] of [
    ['Pipe 1/2" copper', '"Pipe 1/2"" copper"'],
    ['two\nlines', '"two\nlines"'],
    [null, '""'],
    [-12.5, '"-12.5"'],
    ['-$12.50', '"-$12.50"'],
    ['+1 (403) 555-0148', '"+1 (403) 555-0148"'],
    ['=HYPERLINK("http://x","y")', '"\'=HYPERLINK(""http://x"",""y"")"'],
    ["-2+3+cmd|' /C calc'!A0", "\"'-2+3+cmd|' /C calc'!A0\""],
    ['@SUM(A1)', '"\'@SUM(A1)"'],
  ] as const) {
    expect(csvText([[cell]])).toBe(written)
  }
  // Short rows are not padded, and no line end follows the last row.
  expect(csvText([['a', 1], ['b']])).toBe('"a","1"\n"b"')
  expect(plainCsvText([['Okafor, Sam', 'a "b"', 8.5], ['=1+1']])).toBe(`"Okafor, Sam","a ""b""",8.5\r\n'=1+1`)
})
