/*
 * Runs suggestionsFor on small sets of places and compares its answers as short strings. Compact
 * tuples become full Place objects, and every suggestion is folded into quantity, name and
 * from→to, so that a row of the table reads as one case. Nothing before the arrow means that the
 * material has to be bought.
 */
import { expect, test } from 'vitest'
import type { Place } from './shelves'
import { suggestionsFor } from './shortages'

/** Lines are [material, on hand, level], or with a fourth value flagged as low. */
type Line = [material: string, onHand: number, level: number, low?: true]

const place = (name: string, ...lines: Line[]): Place => ({
  location_id: name,
  name,
  kind: 'warehouse',
  lines: lines.map(([material, on_hand, reorder_level, low = false]) => ({
    material_id: material,
    material,
    category: null,
    on_hand,
    reorder_level,
    low,
  })),
})

// The row with fractions expects exactly 0.2: a plain 0.3 - 0.1 gives 0.19999999999999998 and
// would fail.
test.each<[what: string, places: Place[], suggested: string[]]>([
  ['what another place holds without a level moves', [place('A', ['M', 2, 10]), place('B', ['M', 5, 0])], ['5 M B→A']],
  ['a place keeps its own level', [place('A', ['M', 2, 10]), place('B', ['M', 5, 3])], ['2 M B→A']],
  ['fractions come out even', [place('A', ['M', 0.1, 0.3])], ['0.2 M →A']],
  ['at its level one is bought', [place('A', ['M', 4, 4, true])], ['1 M →A']],
  ['the place that lacks most comes first', [place('A', ['M', 1, 4]), place('B', ['M', 0, 5])], ['5 M →B']],
  ['of two that lack as much, the first', [place('A', ['M', 1, 4]), place('B', ['M', 2, 5])], ['3 M →A']],
  [
    'the place that can spare most gives, and no more than is needed',
    [place('A', ['M', 0, 3]), place('B', ['M', 4, 0]), place('C', ['M', 9, 0]), place('D', ['N', 1, 0])],
    ['3 M C→A'],
  ],
])('%s', (_what, places, suggested) => {
  const told = suggestionsFor(places).map(
    ({ quantity, name, from, to }) => `${quantity} ${name} ${from?.name ?? ''}→${to.name}`,
  )
  // toEqual also checks the number of suggestions, so one too many fails.
  expect(told).toEqual(suggested)
})
