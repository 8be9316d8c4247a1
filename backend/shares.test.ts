import { randomUUID } from 'node:crypto'
import { expect, test } from 'vitest'
import { backendForTest, idOf, PASSWORD, tokenOf } from '../tests/backend'
import { firm } from './seed/world'
import { makeToken } from './tokens'

test('ten who ask for a lot keep nobody else waiting, and are answered all the same', async () => {
  const backend = await backendForTest()
  await backend.sql('create table public.enough ()')
  await backend.sql(`create function public.take_long() returns void language plpgsql as $$
    declare
      begun timestamptz := clock_timestamp();
    begin
      while clock_timestamp() < begun + interval '2 seconds' and not exists (select from enough) loop
        perform count(*) from generate_series(1, 1000);
      end loop;
    end $$`)
  const post = async (path: string, body: object, token = backend.context.keys.anon) => {
    const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' }
    return (await fetch(`${backend.url}/${path}`, { method: 'POST', headers, body: JSON.stringify(body) })).status
  }
  const crew = tokenOf(backend.context, 'crew')
  const read = () => post('rest/v1/rpc/my_time_entries', {}, crew)
  expect(await read()).toBe(200)

  const answered: number[] = []
  const asked = Array.from({ length: 80 }, async (_, at) => {
    const token = makeToken({ sub: idOf(`caller ${at % 10}`), role: 'authenticated' }, backend.context.secret)
    answered.push(await post('rest/v1/rpc/take_long', {}, token))
  })
  for (let round = 0; round < 3; round++) {
    const shift = { id: randomUUID(), employer: firm, worker: idOf('crew'), clock_in: new Date().toISOString() }
    expect(await read()).toBe(200)
    expect(await post('rest/v1/time_entries', shift, crew)).toBe(201)
    expect(await post('auth/v1/token?grant_type=password', { email: 'owner@demo.test', password: PASSWORD })).toBe(200)
  }
  expect(answered.length).toBeLessThan(asked.length / 2)
  await backend.sql('insert into enough default values')
  await Promise.all(asked)
  expect(new Set(answered)).toEqual(new Set([204]))
}, 120_000)
