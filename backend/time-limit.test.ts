import { expect, test } from 'vitest'
import { backendForTest } from '../tests/backend'

test('a statement that takes too long is stopped, and the next one finds everything as it was', async () => {
  const backend = await backendForTest()
  const owner = backend.client('owner')
  await backend.sql(
    `create function public.take_long() returns bigint language sql as 'select count(*) from generate_series(1, 1e10)'`,
  )
  const asked = performance.now()
  const { error } = await owner.rpc('take_long' as any)
  // The embedded database hears nobody else meanwhile.
  if (backend.context.database.kind === 'embedded') expect(performance.now() - asked).toBeLessThan(8000)
  expect(error).toMatchObject({ code: '57014', message: expect.stringContaining('took too long') })
  // Memory that grows is still the one that is watched.
  await backend.sql(`select length(string_agg(repeat('x', 1000000), '')) from generate_series(1, 300)`)
  expect((await owner.from('invoices').select('id')).data!.length).toBeGreaterThan(0)
  expect((await owner.rpc('take_long' as any)).error?.code).toBe('57014')
})
