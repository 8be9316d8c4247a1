/*
 * Checks that a correction's reason survives twice: when long notes are cut to make room for it,
 * and when a list shows just part of them.
 */
import { expect, test } from 'vitest'
import { correctionIn, stampedNotes } from './hours-notes'

test('the reason for a correction is kept whole, however much was written before', () => {
  const said = { isNew: false, actorName: 'Priya Nair', reason: ' You left at four ' }
  expect(stampedNotes(' Hung the boiler ', said)).toMatch(
    /^Hung the boiler · ✏️ Adjusted by Priya Nair \(.+\): You left at four$/,
  )
  // Each wrench takes two UTF-16 units, and the `u` flag makes the pattern fail if the cut leaves
  // half of one.
  const long = stampedNotes('🔧'.repeat(600), said)
  expect(long).toMatch(/^(🔧)+ · ✏️ Adjusted by .*: You left at four$/u)
  expect([...long].length).toBeLessThanOrEqual(1000)
})

test('the reason for a correction stays in sight behind long notes', () => {
  const reason = '✏️ Adjusted by Priya Nair (2026-03-03, 9:00 a.m.): You left at four'
  expect(correctionIn(`Hung the boiler · ${reason}`)).toBe(`Hung the boiler · ${reason}`)
  expect(correctionIn(`${'Hung the boiler. '.repeat(9)} · ${reason}`)).toBe(reason)
  expect(correctionIn('🔧'.repeat(130))).toBe('🔧'.repeat(120))
})
