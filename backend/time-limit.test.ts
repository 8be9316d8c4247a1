/*
 * Runs statements that would count to ten thousand million and expects the error code 57014 in
 * place of a result. The first test then grows the database's memory by a large query and repeats
 * the endless call, to show that the limit outlasts both an earlier stop and the growth. The
 * second measures how soon a search over an endless view ends.
 */
import { expect, test } from 'vitest'
import { backendForTest } from '../tests/backend'

test('a statement that takes too long is stopped, and the next one finds everything as it was', async () => {
  const backend = await backendForTest()
  const owner = backend.client('owner')
  await backend.sql(
    `create function public.take_long() returns bigint language sql as 'select count(*) from generate_series(1, 1e10)'`,
  )
  const { error } = await owner.rpc('take_long' as any)
  expect(error).toMatchObject({ code: '57014', message: expect.stringContaining('took too long') })
  // Memory that grows is still the one that is watched.
  await backend.sql(`select length(string_agg(repeat('x', 1000000), '')) from generate_series(1, 300)`)
  // If the mark that stopped the call above were still set in memory, this ordinary query would be
  // broken off too.
  expect((await owner.from('invoices').select('id')).data!.length).toBeGreaterThan(0)
  expect((await owner.rpc('take_long' as any)).error?.code).toBe('57014')
})

test('a search is stopped sooner in the embedded database, which hears nobody else meanwhile', async () => {
  const backend = await backendForTest()
  await backend.sql(`create view public.endless as select no::text as name from generate_series(1, 1e10) no`)
  await backend.sql('grant select on public.endless to authenticated')
  const asked = performance.now()
  const { error } = await (backend.client('owner') as any).from('endless').select().or('name.ilike.*b*,name.like.c*')
  expect(error?.code).toBe('57014')
  if (backend.context.database.kind === 'embedded') expect(performance.now() - asked).toBeLessThan(8000)
})
