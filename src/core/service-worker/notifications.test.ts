/*
 * Holds the list behind hasBell to the page sources: a page must be in it exactly when its source
 * contains the literal text import('../comms'), so both change together.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { hasBell } from './notifications'

test('a tapped notice goes to the pages that hear of it, and to no others', () => {
  const pages = readdirSync('src/pages').map((file) => file.replace('.ts', ''))
  const hearing = pages.filter((page) => readFileSync(`src/pages/${page}.ts`, 'utf8').includes("import('../comms')"))
  expect(pages.filter((page) => hasBell(`https://wrenfold.test/app/${page}.html?as=1#view-x`))).toEqual(hearing)
  expect(hasBell('https://wrenfold.test/app/')).toBe(false)
})
