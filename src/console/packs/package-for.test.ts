/*
 * Checks which source packageFor follows first: the address, then the tab, then the host, and
 * 'trade' when none names a package.
 */
import { expect, test } from 'vitest'
import { packageFor } from './package-for'

/**
 * The uneven spaces test the trimming. app.example has no entry, so the unchanged visit gets
 * 'trade'.
 */
const visit = { asked: null, kept: null, host: 'app.example', hosts: 'clean.example = services, build.example=trade' }

test.each([
  ['nothing says otherwise', {}, 'trade'],
  ['the address names it', { asked: 'services' }, 'services'],
  ['an earlier page named it', { kept: 'services' }, 'services'],
  ['the address names none', { asked: 'toString', kept: 'services' }, 'services'],
  ['the host has one', { host: 'Clean.Example' }, 'services'],
  ['the tab has another than the host', { kept: 'trade', host: 'clean.example' }, 'trade'],
])('%s', (_case, differing, chosen) => expect(packageFor({ ...visit, ...differing })).toBe(chosen))
