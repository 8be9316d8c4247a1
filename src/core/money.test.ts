/*
 * Checks rounding and the reading of typed numbers against tables of examples. Amounts go through
 * money2, and texts through amountIn without a language or digitsIn with one, so the last two
 * tables show where a language changes the meaning.
 */
import { expect, test } from 'vitest'
import { amountIn, digitsIn, money2 } from './money'

test('cents round half away from zero, also where the machine holds the tie a hair below', () => {
  // 1.005 times 100 is held just below 100.5; four decimals restore the tie, which rounds to 101.
  // For -0.001 no cents remain, so the sign is dropped and the result is plain 0, not -0.
  for (const [amount, cents] of [
    [0.25 * 8.54, 2.14],
    [1.005, 1.01],
    [-2.135, -2.14],
    [-0.025, -0.03],
    [-0.001, 0],
    [1234.5, 1234.5],
    ['12.345', 12.35],
    ['twelve', 0],
    [null, 0],
  ]) {
    expect([amount, money2(amount)]).toEqual([amount, cents])
  }
})

test('numbers are read as people write them', () => {
  // The third value is the most that the number can be: 9975 exceeds 100, so "9,975" has decimals,
  // while "75,625" has no limit and means thousands. "0,725" can't begin thousands with a zero.
  for (const [written, read, most] of [
    ['12,50', 12.5],
    ['12.50', 12.5],
    ['1,250', 1250],
    ['75,625', 75_625],
    ['9,975', 9.975, 100],
    ['0,725', 0.725],
    ['1,250.00', 1250],
    ['1.250,00', 1250],
    ['1.250', 1.25],
    ['1 250,50', 1250.5],
    ['1\u202f250,505', 1250.505],
    ["12'000", 12_000],
    ['1,25,000.5', 125_000.5],
    ['1.250.000', 1_250_000],
    ['12,50 $', 12.5],
    ['$1,250.00', 1250],
    ['CHF 12.50', 12.5],
    ['-$50,03', -50.03],
    ['− 5', -5],
    ['$45/hr', 45],
    ['12,5 h', 12.5],
    ['$45/m²', 45],
    ['12 m³', 12],
    [',5', 0.5],
    ['12.', 12],
    ['', null],
    ['-', null],
    ['abc', null],
    ['1,2,3', null],
    ['12 50', null],
    ['1,250,5', null],
    ['2 x 50', null],
    ['1/2', null],
    ['50-', null],
    ['(50)', null],
    ['3h30', null],
    ['2026-03-05', null],
    ['1½', 1.5],
    ['½ h', 0.5],
    ['1⅓', null],
    ['5²', null],
    ['1.5½', null],
  ] as [string, number | null, number?][]) {
    expect([written, amountIn(written, most)]).toEqual([written, read])
  }
})

test('what somebody has just typed is read by the rules of their language', () => {
  for (const [language, typed, meant] of [
    ['en', '1.250', '1.250'],
    ['en', '2,375', '2375'],
    ['en', '1,250.50', '1250.50'],
    ['de', '1.250', '1250'],
    ['de', '1.190,00', '1190.00'],
    ['de', '12.50', '12.50'],
    ['de', '0.125', '0.125'],
    ['de', '2,375', '2.375'],
    ['de', '1.250.000', '1250000'],
    ['fr', '2,375', '2.375'],
    ['fr', '1.250', '1.250'],
    ['fr', '1 250,5', '1250.5'],
    ['fr-ca', '12,50 $', '12.50'],
    ['ru', '2,375', '2.375'],
    ['es', '2,375', '2375'],
  ] as const) {
    // Comparing text keeps final zeros, as in "1250.50", which a number would lose.
    expect([language, typed, digitsIn(typed, Infinity, language)]).toEqual([language, typed, meant])
  }
})
