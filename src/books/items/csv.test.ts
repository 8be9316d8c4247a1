/*
 * Follows a catalogue file through its three steps: text becomes rows, rows become entries and
 * remarks, and entries are planned against the stored items as writes. The id maker always answers
 * 'new' here, so an id in a result tells an added item from a changed one.
 */
import { expect, test } from 'vitest'
import { plainCsvText } from '../../core/lists/csv'
import { catalogueCells, type Fields, parseCsv, planWrites, readEntries, separatorIn } from './csv'
import type { WholeItem } from './rows'

const item = (id: string, fields: Partial<WholeItem>) => ({ id, name: 'Pipe', is_active: true, ...fields }) as WholeItem

test('cells are read as spreadsheets write them', () => {
  // A lone carriage return ends a line as well, and an empty line stays as a row with one empty
  // cell. In the last text the comma within the quoted head doesn't count, so the semicolon is
  // taken as the separator.
  for (const [text, rows] of [
    [
      'Name,Price\r\nPipe,12\r\n',
      [
        ['Name', 'Price'],
        ['Pipe', '12'],
      ],
    ],
    ['"Pipe, 1/2"" copper","two\nlines"', [['Pipe, 1/2" copper', 'two\nlines']]],
    ['a,\rb', [['a', ''], ['b']]],
    ['a\n\nb', [['a'], [''], ['b']]],
    [
      'Name;"Price, net"\r\nPipe, 1/2;"12,50 €"\r\n"Tee; brass";3',
      [
        ['Name', 'Price, net'],
        ['Pipe, 1/2', '12,50 €'],
        ['Tee; brass', '3'],
      ],
    ],
  ] as const) {
    expect(parseCsv(text)).toEqual(rows)
  }
})

/**
 * How a number is read depends on the whole file. With semicolons "2,375" is 2.375 and "1.250" is
 * 1250, until a price such as "1'250.50 CHF" shows a decimal point: then "2.375" stays 2.375. If
 * either tax column is there, both taxes are set, and an empty cell means yes.
 */
const READ: [heads: string, cells: string, fields: Fields][] = [
  ['Item Name,Selling Price,UOM', 'Pipe,"$1,250.00",Feet', { name: 'Pipe', rate: 1250, unit: 'Feet' }],
  ['name,price', ' Pipe ,"12,50 $"', { name: 'Pipe', rate: 12.5 }],
  ['name,cost', 'Pipe,', { name: 'Pipe', cost_price: null }],
  ['Name;Price;Cost', 'Pipe;1 250,50;7', { name: 'Pipe', rate: 1250.5, cost_price: 7 }],
  ['Name;Price;Cost', 'Pipe;2,375;1.250', { name: 'Pipe', rate: 2.375, cost_price: 1250 }],
  ['Name;Price;Cost', "Pipe;2.375;1'250.50 CHF", { name: 'Pipe', rate: 2.375, cost_price: 1250.5 }],
  ['name,price', 'Pipe,"2,375"', { name: 'Pipe', rate: 2375 }],
  ['name,type', 'Pipe,Kit', { name: 'Pipe', item_type: 'package' }],
  ['name,type', 'Pipe,Products', { name: 'Pipe', item_type: 'material' }],
  ['name,type', 'Pipe,Service', { name: 'Pipe', item_type: 'labor' }],
  ['name,gst', 'Pipe,No', { name: 'Pipe', is_gst_eligible: false, is_pst_eligible: true, tax_mode: 'pst_only' }],
  [
    'name,gst,active',
    'Pipe,,off',
    { name: 'Pipe', is_gst_eligible: true, is_pst_eligible: true, tax_mode: 'standard', is_active: false },
  ],
  ['name,description', "Pipe,'=12 ft", { name: 'Pipe', description: '=12 ft' }],
]

test.each(READ)('%s: %s', (heads, cells, fields) => {
  const { entries, remarks } = readEntries(parseCsv(`${heads}\n${cells}`), separatorIn(heads))
  expect(entries).toEqual([{ line: 2, name: fields.name, fields, cells: expect.any(Map) }])
  expect(remarks).toEqual([])
})

test('lines without a name are refused, and a price that is none changes no price', () => {
  const { entries, remarks } = readEntries(parseCsv('Name,Price\n,5\n,\nPipe,n/a'))
  expect(remarks).toEqual([
    { line: 2, name: '', text: 'Refused: it has no name.' },
    { line: 4, name: 'Pipe', text: 'Its price “n/a” is no number and was left out.' },
  ])
  expect(planWrites(entries, [item('old', {})], () => 'new')).toMatchObject([{ id: 'old', fields: { name: 'Pipe' } }])
  // The unreadable price was taken out of the entry, so an added item falls back to the default of
  // 0.
  expect(planWrites(entries, [], () => 'new')).toMatchObject([{ id: 'new', fields: { rate: 0 } }])
})

test('a name that comes again changes the item that it added', () => {
  const { entries } = readEntries(parseCsv('Name,Price,SKU\nPipe,5,P\n PIPE ,6,'))
  const [write, ...others] = planWrites(entries, [], () => 'new')
  expect(others).toEqual([])
  // Both names have the same key once trimmed and in lower case. The later line wins cell by cell,
  // and its empty SKU clears the "P" of the first, because the file has that column.
  expect(write).toMatchObject({
    isNew: true,
    lines: [2, 3],
    fields: { name: 'PIPE', rate: 6, sku: null, is_active: true },
  })
})

/**
 * Holds what reading would alter if cells weren't compared with the export: taxes that are null, a
 * type that would be read as 'labor', and a formula-like description. Three items share the name
 * Pipe, of which b is retired; d has no state and counts as sold.
 */
const CATALOGUE = [
  item('a', { rate: 149, is_gst_eligible: null, is_pst_eligible: null, item_type: 'hire' }),
  item('b', { rate: 99, is_active: false }),
  item('c', { name: 'pipe ', rate: 129, description: '=12 ft, "long"' }),
  item('d', { name: 'Elbow', is_active: null }),
]

test('a file that is exported and read back changes nothing', () => {
  const { entries } = readEntries(parseCsv(plainCsvText(catalogueCells(CATALOGUE))))
  const writes = planWrites(entries, CATALOGUE, () => 'new')
  // The name is kept in every write, so it alone is left when nothing differs. Writes come grouped
  // by name and state, not in the file's order, hence the look-up by id.
  expect(Object.fromEntries(writes.map(({ id, fields }) => [id, fields]))).toEqual({
    a: { name: 'Pipe' },
    b: { name: 'Pipe' },
    c: { name: 'pipe' },
    d: { name: 'Elbow' },
  })
})

// Lines go first to the items in the state they name, then to those left in the other state: three
// lines with "yes" take a and c, and then b, which is sold again.
test.each([
  ['what is sold', 'Name,Price\nPipe,5', ['a 5']],
  ['what is retired', 'Name,Price,Active\nPipe,5,no', ['b 5 false']],
  ['both, in whatever order', 'Name,Price,Active\nPipe,5,no\nPipe,6,yes', ['b 5 false', 'a 6 true']],
  ['what is retired by it', 'Name,Price,Active\nElbow,5,no', ['d 5 false']],
  [
    'what is sold again by it',
    'Name,Price,Active\nPipe,1,yes\nPipe,2,yes\nPipe,3,yes',
    ['a 1 true', 'c 2 true', 'b 3 true'],
  ],
])('a line of the file changes %s', (_what, file, expected) => {
  const writes = planWrites(readEntries(parseCsv(file)).entries, CATALOGUE, () => 'new')
  // A field that isn't written joins as nothing, so 'a 5' also shows that the state was left
  // alone.
  expect(writes.map(({ id, fields }) => [id, fields.rate, fields.is_active].join(' ').trim())).toEqual(expected)
})
