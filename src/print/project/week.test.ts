/*
 * Checks weekOf against two logs that together exceed both of its limits.
 */
import { expect, test } from 'vitest'
import { type SiteLog, weekOf } from './week'

test('a client hears of the latest work, photos and notes, each once', () => {
  const log = (work_done: string, photos: string[]): SiteLog => ({
    work_done,
    photos,
    inspection_passed: true,
    material_delay: false,
  })
  // Eleven lines here leave room for just one of the second log, so "oldest" is cut.
  const lines = Array.from({ length: 11 }, (_, at) => `line ${at}`)
  const { work, photos, notes } = weekOf([
    log(`${lines.join('\n')}\n  \n`, ['1', '2', '3', '4']),
    log(' older \noldest', ['5', '6', '7']),
  ])
  // The blank lines took up no room, and " older " was trimmed.
  expect(work).toEqual([...lines, 'older'])
  expect(photos).toEqual(['1', '2', '3', '4', '5', '6'])
  expect(notes).toEqual(['Inspection passed'])
})
