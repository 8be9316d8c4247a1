import { randomBytes, randomUUID } from 'node:crypto'
import { beforeAll, beforeEach, describe, expect, test } from 'vitest'
import { idOf, startBackend, type TestBackend, tokenOf } from '../../tests/backend'

let backend: TestBackend
// The tables are the test's own, so the client's types don't know them.
let owner: any
let nobody: any

beforeAll(async () => {
  backend = await startBackend()
  owner = backend.client('owner')
  nobody = backend.client()
  await backend.context.database.execute(`
    create table parts (
      id int primary key, name text, price numeric(8,2) default 1.5, tags text[], data jsonb, made timestamptz,
      sold boolean, "odd ""name" text);
    create table sales (
      part int references parts, sold_on date, amount numeric, note text default 'none', primary key (part, sold_on));
    create table vault (id int primary key, secret text);
    alter table vault enable row level security;
    create table sizes (id int primary key, name text);
    create function told.parts(sizes) returns bigint language sql stable as $$ select count(*) from parts where data ->> 'size' = $1.name $$;
    create function told.name(sizes) returns text language sql stable as $$ select upper($1.name) $$;
    create table doors (id int primary key);
    insert into doors values (1), (2);
    create function told.behind(doors) returns int language plpgsql as $$ begin if $1.id = 1 then raise 'not asked for'; end if; return $1.id; end $$;
    create function part_named(p_name text, p_limit int default 10) returns setof parts language sql stable
      return (select p from parts p where name ilike p_name limit 1);
    create function total(p_tags text[], p_extra jsonb default '{}') returns numeric language sql stable as
      $$ select sum(price) + coalesce((p_extra ->> 'add')::numeric, 0) from parts where tags && p_tags $$;
    create function first_part() returns parts language sql stable as 'select p from parts p where id = 1';
    create function numbers(p_up_to int) returns setof int language sql as 'select generate_series(1, p_up_to)';
    create function pair(p_a int, out a int, out b text) language sql as $$ select p_a, 'x' $$;
    create function sell(p_id int) returns void language plpgsql as $$
      begin
        update parts set sold = true where id = p_id;
        if not found then raise exception 'There is no part %.', p_id; end if;
      end $$;
  `)
  return () => backend.close()
})

beforeEach(async () => {
  await backend.context.database.execute(`
    truncate parts, sales;
    insert into parts (id, name, price, tags, data, made, sold) values
      (1, 'Elbow, 15 mm', 2.50, '{copper,small}', '{"rack": 1}', '2026-01-01T10:00Z', true),
      (2, 'Valve (brass)', 19.00, '{brass}', '{"rack": 2}', '2026-01-02T10:00Z', false),
      (3, 'Say "tee"', null, '{copper}', null, null, null),
      (4, '100% \\ pipe', 7.25, null, null, '2026-01-04T10:00Z', true);
  `)
})

describe('reads', () => {
  const filters: [string, (parts: any) => any, number[]][] = [
    ['eq', (parts) => parts.eq('name', 'Elbow, 15 mm'), [1]],
    ['neq leaves out null', (parts) => parts.neq('price', 19), [1, 4]],
    ['gt and lte', (parts) => parts.gt('price', 2.5).lte('price', '19'), [2, 4]],
    ['gte and lt on instants', (parts) => parts.gte('made', '2026-01-02T11:00:00+01:00').lt('made', '2026-01-04'), [2]],
    ['like keeps its case', (parts) => parts.like('name', 'elbow%'), []],
    ['ilike', (parts) => parts.ilike('name', '%VALVE%'), [2]],
    ['is null', (parts) => parts.is('price', null), [3]],
    ['is true', (parts) => parts.is('sold', true), [1, 4]],
    ['not is null', (parts) => parts.not('price', 'is', null), [1, 2, 4]],
    ['in with commas and parentheses', (parts) => parts.in('name', ['Elbow, 15 mm', 'Valve (brass)']), [1, 2]],
    ['in nothing', (parts) => parts.in('id', []), []],
    ['not in', (parts) => parts.not('id', 'in', '(1,2)'), [3, 4]],
    ['contains of a list', (parts) => parts.contains('tags', ['copper']), [1, 3]],
    ['contains of an object', (parts) => parts.contains('data', { rack: 2 }), [2]],
    ['contained by', (parts) => parts.containedBy('tags', ['copper', 'steel']), [3]],
    ['overlaps', (parts) => parts.overlaps('tags', ['small', 'brass']), [1, 2]],
    ['match', (parts) => parts.match({ sold: true, price: 7.25 }), [4]],
    ['or', (parts) => parts.or('id.eq.1,price.gt.10'), [1, 2]],
    [
      'or of nested terms',
      (parts) => parts.or('and(id.gt.1,sold.is.true),id.in.(3,9),not.and(id.gt.1,id.lt.9)'),
      [1, 3, 4],
    ],
    ['or with a quoted value', (parts) => parts.or('name.ilike."%, 15%",name.eq."Say \\"tee\\""'), [1, 3]],
    ['or with a list', (parts) => parts.or('tags.cs.{copper,small},id.eq.2'), [1, 2]],
    ['or with a backslash', (parts) => parts.or('name.eq."100% \\\\ pipe"'), [4]],
  ]

  test.each(filters)('%s', async (_name, filter, expected) => {
    const { data, error } = await filter(owner.from('parts').select('id')).order('id')
    expect(error).toBeNull()
    expect(data.map((row: any) => row.id)).toEqual(expected)
  })

  test('order, range and columns', async () => {
    const ids = async (read: any) => (await read).data.map((row: any) => row.id)
    const parts = () => owner.from('parts').select()
    expect(await ids(parts().order('price', { ascending: false }))).toEqual([3, 2, 4, 1])
    expect(await ids(parts().order('price', { ascending: false, nullsFirst: false }))).toEqual([2, 4, 1, 3])
    expect(await ids(parts().order('sold').order('id', { ascending: false }))).toEqual([2, 4, 1, 3])
    expect(await ids(parts().order('id').range(1, 2))).toEqual([2, 3])
    const headers = { authorization: `Bearer ${backend.context.keys.service}`, range: '2-3' }
    const ranged = await fetch(`${backend.url}/rest/v1/parts?select=id&order=id`, { headers })
    expect([await ranged.json(), ranged.headers.get('content-range')]).toEqual([[{ id: 3 }, { id: 4 }], '2-3/*'])
    const { data } = await owner.from('parts').select('id, label:name, price, made, tags, data').eq('id', 1).single()
    expect(data).toEqual({
      id: 1,
      label: 'Elbow, 15 mm',
      price: 2.5,
      made: '2026-01-01T10:00:00+00:00',
      tags: ['copper', 'small'],
      data: { rack: 1 },
    })
  })

  test('a column that other tables tell reads like any, and keeps nothing that is written there', async () => {
    const sizes = () => owner.from('sizes')
    await sizes().upsert([
      { id: 1, name: 's', parts: 9 },
      { id: 2, name: 'm', parts: 9 },
    ])
    await owner
      .from('parts')
      .update({ data: { size: 'm' } })
      .in('id', [1, 2])
    expect((await sizes().select().order('parts', { ascending: false })).data).toEqual([
      { id: 2, name: 'M', parts: 2 },
      { id: 1, name: 'S', parts: 0 },
    ])
    const changed = sizes().update({ name: 'l', parts: 9 }).match({ parts: 2, name: 'M' }).select('parts, called:name')
    expect((await changed).data).toEqual([{ parts: 0, called: 'L' }])
    expect((await backend.sql('select name from sizes order by id')).map(({ name }) => name)).toEqual(['s', 'l'])
  })

  test('other tables tell of the rows on a page alone, not of those before it', async () => {
    const { data } = await owner.from('doors').select().order('id').range(1, 1)
    expect(data).toEqual([{ id: 2, behind: 2 }])
  })

  test.runIf(process.env.TEST_DATABASE_URL)(
    'a change that waited for somebody goes by what is told since',
    async () => {
      await backend.sql(`insert into sizes values (3, 'xl')`)
      let change: PromiseLike<{ data: unknown }>
      await backend.context.database.transaction(async (other) => {
        await other.query('select from sizes where id = 3 for update')
        await other.query(`update parts set data = '{"size": "xl"}' where id = 1`)
        change = owner.from('sizes').delete().match({ id: 3, parts: 0 }).select('id').then()
        const waiting = `select from pg_stat_activity where datname = current_database() and wait_event_type = 'Lock'`
        await expect.poll(async () => (await other.query(waiting)).count).toBe(1)
      })
      expect((await change!).data).toEqual([])
    },
  )

  test('counts, and one row or none', async () => {
    const parts = (options?: object) => owner.from('parts').select('*', options)
    expect(await parts({ count: 'exact', head: true }).gt('id', 1)).toMatchObject({ count: 3, data: null, error: null })
    const page = await parts({ count: 'exact' }).order('id').limit(2)
    expect([page.count, page.data.length, page.status]).toEqual([4, 2, 206])
    expect((await parts().eq('id', 9).maybeSingle()).data).toBeNull()
    expect(await parts().eq('id', 9).single()).toMatchObject({ status: 406, error: { code: 'PGRST116' } })
    expect(await parts().single()).toMatchObject({ error: { code: 'PGRST116', details: 'The result contains 4 rows' } })
  })

  test('stop at 1,000 rows', async () => {
    await backend.sql(`insert into parts (id) select generate_series(1001, 2500)`)
    expect((await owner.from('parts').select('id')).data).toHaveLength(1000)
    expect((await owner.from('parts').select('id').range(0, 1999)).data).toHaveLength(1000)
    expect((await owner.from('parts').select('id').range(1000, 1999)).data).toHaveLength(504)
    expect((await owner.rpc('numbers', { p_up_to: 1200 })).data).toHaveLength(1000)
    const names = Array.from({ length: 1000 }, () => randomUUID())
    expect((await owner.from('parts').select('id').in('name', names)).data).toEqual([])
  })
})

describe('writes', () => {
  test('insert answers what it was asked for, with the defaults of what was left out', async () => {
    expect(await owner.from('parts').insert({ id: 5, name: 'Cap' })).toMatchObject({ data: null, status: 201 })
    const one = await owner
      .from('parts')
      .insert({ id: 6, price: 12.345, data: { a: [1] }, tags: ['x'] })
      .select('id, price')
      .single()
    expect(one.data).toEqual({ id: 6, price: 12.35 })
    const several = await owner
      .from('parts')
      .insert([
        { id: 7, name: 'Nut' },
        { id: 8, price: 3 },
      ])
      .select('id, name, price')
    expect(several.data).toEqual([
      { id: 7, name: 'Nut', price: null },
      { id: 8, name: null, price: 3 },
    ])
    const standard = await owner
      .from('parts')
      .insert(
        [
          { id: 9, name: 'Bolt' },
          { id: 10, price: 3 },
        ],
        { defaultToNull: false },
      )
      .select('price')
    expect(standard.data).toEqual([{ price: 1.5 }, { price: 3 }])
    expect((await owner.from('parts').insert([]).select()).data).toEqual([])
  })

  test('upsert changes only the columns it carries', async () => {
    await owner.from('sales').insert({ part: 1, sold_on: '2026-01-05', amount: 4, note: 'kept' })
    const merged = await owner
      .from('sales')
      .upsert(
        [
          { part: 1, sold_on: '2026-01-05', amount: 5 },
          { part: 2, sold_on: '2026-01-05', amount: 6 },
        ],
        { onConflict: 'part,sold_on' },
      )
      .select('amount, note')
    expect(merged.data).toEqual([
      { amount: 5, note: 'kept' },
      { amount: 6, note: 'none' },
    ])
    await owner.from('parts').upsert({ id: 1, name: 'Elbow' })
    await owner.from('parts').upsert({ id: 2, name: 'never' }, { ignoreDuplicates: true })
    const { data } = await owner.from('parts').select('name, price').in('id', [1, 2]).order('id')
    expect(data).toEqual([
      { name: 'Elbow', price: 2.5 },
      { name: 'Valve (brass)', price: 19 },
    ])
  })

  test('update and delete touch what fits the filters, and never everything', async () => {
    expect(await owner.from('parts').update({ price: null, sold: false }).eq('sold', true)).toMatchObject({
      data: null,
      status: 204,
    })
    const changed = await owner.from('parts').update({ name: 'x' }, { count: 'exact' }).is('price', null).select('id')
    expect([changed.count, changed.data.length]).toEqual([3, 3])
    expect((await owner.from('parts').update({}).eq('id', 1).select()).data).toEqual([])
    expect((await owner.from('parts').delete().gt('id', 2).select('id')).data).toEqual([{ id: 3 }, { id: 4 }])
    expect((await owner.from('parts').delete()).error.code).toBe('21000')
    expect((await owner.from('parts').update({ name: 'all' })).error.code).toBe('21000')
    expect(await backend.sql('select id, name from parts order by id')).toEqual([
      { id: 1, name: 'x' },
      { id: 2, name: 'Valve (brass)' },
    ])
  })

  test('a write that changes another number of rows than the one asked for is undone', async () => {
    const { error } = await owner.from('parts').update({ name: 'x' }).gt('id', 2).select().single()
    expect(error.code).toBe('PGRST116')
    expect(await backend.sql(`select from parts where name = 'x'`)).toEqual([])
  })
})

describe('procedures', () => {
  const calls: [string, object, unknown][] = [
    ['total', { p_tags: ['copper', 'brass'], p_extra: { add: 0.5 } }, 22],
    ['total', { p_tags: ['none'] }, null],
    ['numbers', { p_up_to: 3 }, [1, 2, 3]],
    ['pair', { p_a: 4 }, { a: 4, b: 'x' }],
    ['sell', { p_id: 2 }, null],
  ]
  test.each(calls)('%s', async (name, parameters, expected) => {
    expect(await owner.rpc(name, parameters)).toMatchObject({ data: expected, error: null })
  })

  test('rows are filtered and ordered like those of a table', async () => {
    expect((await owner.rpc('first_part').select('id, sold')).data).toEqual({ id: 1, sold: true })
    const named = await owner.rpc('part_named', { p_name: '%valve%' }).select('id').gt('price', 1).order('id')
    expect(named.data).toEqual([{ id: 2 }])
    expect((await owner.rpc('part_named', { p_name: '%valve%' }).maybeSingle()).data.id).toBe(2)
  })

  test('a read calls by address and changes nothing', async () => {
    expect((await owner.rpc('total', { p_tags: ['copper', 'brass'] }, { get: true })).data).toBe(21.5)
    expect(await owner.rpc('sell', { p_id: 2 }, { get: true })).toMatchObject({ status: 405, error: { code: '25006' } })
  })
})

describe('refusals', () => {
  const long = `id.eq.1,${'and('.repeat(60)}`
  const refusals: [string, () => any, number, string, RegExp][] = [
    [
      'column of a read',
      () => owner.from('parts').select('id, colour'),
      400,
      '42703',
      /^column parts.colour does not exist$/,
    ],
    ['column of a filter', () => owner.from('parts').select().eq('colour', 1), 400, '42703', /colour/],
    [
      'column of a write',
      () => owner.from('parts').insert({ id: 9, colour: 'red' }),
      400,
      'PGRST204',
      /^Could not find the 'colour' column of 'parts' in the schema cache$/,
    ],
    ['table', () => owner.from('nothing').select(), 404, 'PGRST205', /schema cache/],
    ['table of the catalogue', () => owner.from('pg_class').select(), 404, 'PGRST205', /pg_class/],
    [
      'procedure',
      () => owner.rpc('nothing', { p_a: 1 }),
      404,
      'PGRST202',
      /^Could not find the function public.nothing\(p_a\) in the schema cache$/,
    ],
    ['parameter', () => owner.rpc('sell', { p_id: 1, p_more: 1 }), 404, 'PGRST202', /Could not find the function/],
    ['own rule', () => owner.rpc('sell', { p_id: 99 }), 400, 'P0001', /^There is no part 99.$/],
    ['value of the wrong kind', () => owner.from('parts').select().eq('id', 'x'), 400, '22P02', /integer/],
    ['reference', () => owner.from('sales').insert({ part: 99, sold_on: '2026-01-01' }), 409, '23503', /foreign key/],
    ['repeated key', () => owner.from('parts').insert({ id: 1 }), 409, '23505', /duplicate/],
    ['rows of others', () => owner.from('vault').insert({ id: 1 }), 403, '42501', /row-level security/],
    ['rows of others, not signed in', () => nobody.from('vault').insert({ id: 1 }), 401, '42501', /row-level security/],
    ['operator', () => owner.from('parts').select().filter('id', 'near', 1), 400, 'PGRST100', /parse/],
    ['borrowed operator', () => owner.from('parts').select().filter('id', 'constructor', 1), 400, 'PGRST100', /parse/],
    ['unclosed or', () => owner.from('parts').select().or('id.eq.1,(name'), 400, 'PGRST100', /parse/],
    ['endless nesting', () => owner.from('parts').select().or(long), 400, 'PGRST100', /parse/],
    ['NUL', () => owner.from('parts').insert({ id: 9, name: 'a\0b' }), 400, '22P05', /Unicode/],
    ['too much', () => owner.from('parts').insert({ id: 9, name: 'x'.repeat(21 * 1024 * 1024) }), 413, '413', /larger/],
  ]
  test.each(refusals)('%s', async (_name, ask, status, code, message) => {
    const answer = await ask()
    expect(answer).toMatchObject({ data: null, status, error: { code, message: expect.stringMatching(message) } })
  })

  test('nothing of a request becomes part of the statement', async () => {
    const evil = `x"; drop table parts; --`
    const attempts = [
      owner.from(evil).select(),
      owner.from('parts').select(`"${evil}"`),
      owner.from('parts').select(`a"b:id`),
      owner.from('parts').select().eq(evil, 1),
      owner.from('parts').select().order(evil),
      owner.from('parts').select().eq('name', `' or true; drop table parts; --`),
      owner
        .from('parts')
        .select()
        .or(`name.eq.' or true,"${evil.replace('"', '\\"')}".eq.1`),
      owner.from('parts').insert({ [evil]: 1 }),
      owner.from('parts').upsert({ id: 1 }, { onConflict: `id) do nothing; drop table parts; --` }),
      owner.rpc('sell', { 'p_id => 1); drop table parts; --': 1 }),
      owner.rpc(`sell(1); drop table parts; --`),
    ]
    for (const { data } of await Promise.all(attempts)) expect(data ?? []).toEqual([])
    expect(await backend.sql('select count(*)::int as parts from parts')).toEqual([{ parts: 4 }])
    const odd = await owner.from('parts').update({ 'odd "name': 'fine' }).eq('odd "name', 'x').select('id')
    expect(odd).toMatchObject({ data: [], error: null })
  })
})

test('a request can’t hold up the others with hundreds of conditions', async () => {
  const search = (most: number) =>
    backend
      .client('owner')
      .from('customers')
      .select('id')
      .or(Array.from({ length: most }, (_, i) => `name.ilike.*${i}*`).join())
  expect((await search(500)).error?.code).toBe('54000')
  expect((await search(10)).error).toBeNull()
})

test('nor with a long pattern in a long text, or more rows than anybody has', async () => {
  const customers = backend.client('owner').from('customers')
  const notes = 'a'.repeat(10_000_000)
  await backend.sql('insert into customers (owner, name, notes) values ($1, $2, $3)', [
    idOf('owner'),
    notes.slice(0, 300),
    notes,
  ])
  expect((await customers.select('id').like('notes', `%${'a'.repeat(50_000)}b%`)).error?.code).toBe('54000')
  const started = performance.now()
  expect((await customers.select('id').like('notes', `%${'a'.repeat(150)}b%`)).data).toEqual([])
  expect(performance.now() - started).toBeLessThan(2000)
  const many = Array(5001).fill({ owner: idOf('owner'), name: 'Ann' })
  expect((await customers.insert(many)).error?.message).toContain('5000 rows at most')
  // A text of a megabyte takes its room in each row that it is written into, and none can be looked up by a name of that length.
  await customers.insert(many.slice(0, 30))
  const long = randomBytes(500_000).toString('hex')
  const own = backend.client('owner').from('customers')
  expect(await own.update({ notes: long }).eq('name', 'Ann')).toMatchObject({
    status: 413,
    error: { message: expect.stringContaining('so many records') },
  })
  const approved = await backend.client('owner').rpc('approve_time_entries', {
    p_ids: Array.from({ length: 30 }, () => randomUUID()),
    p_note: long,
  })
  expect(approved.error?.message).toContain('so many records')
  expect((await own.insert({ owner: idOf('owner'), name: long })).error?.message).toContain('too long to be saved')
  const listed = owner.from('parts').select('id').contains('tags', Array(100).fill('a long one'))
  expect((await listed).error?.message).toContain('200 characters at most')
  const checked = await backend.client('owner').rpc('receipt_price_check', { p_lines: Array(5001).fill({}) })
  expect(checked.error?.message).toContain('5000 rows at most')
  expect((await customers.select('one:notes, two:notes')).error?.message).toBe('Ask for each column once')
  // Whole texts, as when a customer is looked up by name, may be longer.
  expect((await customers.select('id').ilike('name', notes.slice(0, 300))).data).toHaveLength(1)
})

test('nor by changing thousands of rows again and again', async () => {
  const parts: any = backend.client('affiliate').from('parts')
  await backend.sql('insert into parts (id) select generate_series(5, 20001)')
  const change = async (from: number) => (await parts.update({ sold: true }).gte('id', from)).error?.message
  expect(await change(1)).toContain('too many records')
  expect(await change(2)).toBeUndefined()
  let refusal: string | undefined
  for (let time = 0; !refusal && time < 20; time++) refusal = await change(2)
  expect(refusal).toContain('That was a lot at once.')
  // The notifications of a busy year are read all at once.
  await backend.sql(
    `insert into notifications (recipient, title) select $1, 'A message' from generate_series(1, 20001)`,
    [idOf('owner')],
  )
  const read = backend.client('owner').from('notifications').update({ read_at: new Date().toISOString() })
  // A busy machine may stop it for the time that it takes.
  expect((await read.is('read_at', null)).error?.message ?? '').not.toContain('too many records')
})

test('nesting without end harms nobody', async () => {
  const ask = async (path: string, body?: string) => {
    const headers = { apikey: backend.context.keys.anon, 'content-type': 'application/json' }
    const response = await fetch(`${backend.url}${path}`, { method: body ? 'POST' : 'GET', headers, body })
    return response.status
  }
  const deep = `${'['.repeat(20_000)}${']'.repeat(20_000)}`
  for (const [path, body] of [
    ['/rest/v1/rpc/submit_quote_request', `{"tok":"x","p":${deep}}`],
    ['/rest/v1/affiliate_applications', `{"city":${deep}}`],
    ['/auth/v1/signup', `{"email":"a@b.test","password":"secret-1","data":{"x":${deep}}}`],
    [`/rest/v1/rpc/submit_quote_request?tok=x&p=${deep}`, undefined],
    [`/rest/v1/invoices?line_items=cs.${deep}`, undefined],
  ] as const) {
    expect(await ask(path, body), path.slice(0, 60)).toBe(400)
    expect(await ask('/rest/v1/marketplace_trades?select=key'), path.slice(0, 60)).toBe(200)
  }
})

test('a body of millions of values is refused before it becomes them', async () => {
  const headers = { apikey: backend.context.keys.anon, authorization: `Bearer ${tokenOf(backend.context, 'owner')}` }
  for (const [unit, path, size] of [
    ['{},', 'rest/v1/customers', 19_000_000],
    ['0,', 'functions/v1/text-reports', 9_000_000],
  ] as const) {
    const body = `{"list":[${unit.repeat(size / unit.length)}0]}`
    const started = performance.now()
    await (await fetch(`${backend.url}/${path}`, { method: 'POST', headers, body })).text()
    expect(performance.now() - started, path).toBeLessThan(7000)
  }
})

test('rows have few names, and a body full of others is refused before they are learnt', async () => {
  const named = (names: number) => Object.fromEntries(Array.from({ length: names }, (_name, at) => [`name ${at}`, 1]))
  const add = (names: number) => owner.from('parts').insert({ id: 9, data: named(names) })
  expect((await add(5000)).error?.message).toBe('Empty or invalid json')
  expect((await add(4900)).error).toBeNull()
})

test('others are heard between long bodies that take their time to parse, and an import of 5,000 rows is stored', async () => {
  const headers = { apikey: backend.context.keys.anon, authorization: `Bearer ${tokenOf(backend.context, 'owner')}` }
  // Short texts that were never used take longest.
  const bodies = Array.from({ length: 16 }, (_body, at) => {
    return JSON.stringify({ list: Array.from({ length: 190_000 }, (_text, place) => `${at} ${place}`) })
  })
  const waits: number[] = []
  let isOver = false
  const others = (async () => {
    while (!isOver) {
      const asked = performance.now()
      await (await fetch(`${backend.url}/health`)).text()
      waits.push(performance.now() - asked)
    }
  })()
  const started = performance.now()
  const paths = ['rest/v1/customers', 'functions/v1/text-reports']
  await Promise.all(
    bodies.map(async (body, at) =>
      (await fetch(`${backend.url}/${paths[at % 2]}`, { method: 'POST', headers, body })).text(),
    ),
  )
  const took = performance.now() - started
  isOver = true
  await others
  expect(Math.max(...waits)).toBeLessThan(took / 3)

  // As wide as anybody's.
  const data = Object.fromEntries(Array.from({ length: 30 }, (_column, at) => [`column ${at}`, at]))
  const rows = Array.from({ length: 5000 }, (_row, id) => ({ id, data }))
  await backend.sql('truncate parts, sales')
  expect((await owner.from('parts').insert(rows)).error).toBeNull()
})

test('a number of a few signs doesn’t become a text of megabytes', async () => {
  const numbers = `[${Array(1000).fill('1e131000').join()}]`
  const headers = { apikey: backend.context.keys.anon, 'content-type': 'application/json' }
  const sent = await fetch(`${backend.url}/rest/v1/affiliate_applications`, {
    method: 'POST',
    headers,
    body: `{"full_name":"Endless","background":${numbers}}`,
  })
  expect(sent.status).toBe(201)
  const [{ length }] = await backend.sql(
    `select length(background) from affiliate_applications where full_name = 'Endless'`,
  )
  expect(length).toBeLessThan(10_000)
  const asked = await fetch(`${backend.url}/rest/v1/rpc/submit_quote_request?tok=x&p=${numbers}`, { headers })
  expect((await asked.json()).message).toContain('This request form is no longer open.')
})

test('however much is asked for, the server makes few large answers at a time, and none that it can’t hold', async () => {
  await backend.sql(
    `insert into parts (id, name) select n, repeat('long note ', 500000) from generate_series(10, 21) n`,
  )
  const read = (most: number) => owner.from('parts').select('name').gte('id', 10).order('id').limit(most)
  expect(await read(12)).toMatchObject({ status: 413, error: { message: expect.stringContaining('Ask for fewer') } })
  const answers = await Promise.all(Array.from({ length: 30 }, () => read(1)))
  const whole = answers.filter(({ status }) => status === 200)
  expect(whole.length).toBeGreaterThan(15)
  expect(new Set(whole.map(({ data }) => data[0].name.length))).toEqual(new Set([5_000_000]))
  const refused = answers.filter(({ status }) => status !== 200).map(({ error }) => error.message)
  expect(new Set(refused)).toEqual(new Set([expect.stringContaining('Wait for what is on its way')]))
  // A write that answers what it wrote is done once.
  const added = await owner
    .from('sales')
    .insert({ part: 1, sold_on: '2026-01-01', note: 'x'.repeat(5_000_000) })
    .select()
  expect(added.data).toMatchObject([{ note: expect.stringMatching(/^x{9}/) }])
}, 120_000)

test('strangers leave a few lines and no more', async () => {
  const apply = (letters: number) =>
    backend
      .client()
      .from('affiliate_applications')
      .insert({ full_name: 'Ann', background: 'x'.repeat(letters) })
  expect((await apply(5000)).error).toBeNull()
  expect((await apply(50_000)).error?.message).toBe('This is too long to send. Please shorten your text.')
  expect((await apply(1_000_000)).status).toBe(413)
  const strangers: any = backend.client()
  expect((await strangers.from('affiliate_applications').insert([{ city: 'A' }, { city: 'B' }])).status).toBe(400)
  const refused = async (path: string, body: object, times: number) => {
    const headers = { 'content-type': 'application/json', 'x-forwarded-for': '203.0.113.9' }
    const send = () => fetch(`${backend.url}/rest/v1/${path}`, { method: 'POST', headers, body: JSON.stringify(body) })
    const answers = await Promise.all(Array.from({ length: times }, send))
    return answers.filter(({ status }) => status === 429).length
  }
  expect(await refused('reviews', { name: 'Ann', rating: 5 }, 51)).toBe(1)
  // The form of a business takes a number of requests an hour, which nobody uses up alone.
  expect(await refused('rpc/submit_quote_request', { tok: 'x', p: {} }, 11)).toBe(1)
  // From many places at once.
  await backend.sql(`insert into reviews (name) select 'Ann' from generate_series(1, 200)`)
  const flood = backend.context.database.as({ role: 'anon', claims: {} }, (connection) =>
    connection.query(`insert into reviews (name) values ('Ann')`),
  )
  await expect(flood).rejects.toThrow('A lot has come in within the last hour. Please try again later.')
})

test('a column made while the server runs can be used at once', async () => {
  expect((await owner.from('vault').select('id, later')).error.code).toBe('42703')
  await backend.sql('alter table vault add column later text')
  expect((await owner.from('vault').select('id, later')).data).toEqual([])
})

test('callers at once keep their own rights', async () => {
  const people = ['owner', 'other', 'crew', undefined] as const
  await backend.context.database.execute(`
    create function who() returns text language sql stable as $$ select coalesce(auth.email(), current_user) $$`)
  const answers = await Promise.all(
    Array.from({ length: 60 }, async (_, at) => {
      const who = people[at % people.length]
      const client: any = backend.client(who)
      if (at % 3 === 0) await client.rpc('sell', { p_id: 99 })
      return [(await client.rpc('who')).data, who ? `${who}@demo.test` : 'anon']
    }),
  )
  for (const [answer, expected] of answers) expect(answer).toBe(expected)
})

test.runIf(process.env.TEST_DATABASE_URL)('a connection that breaks fails its own request only', async () => {
  await backend.sql(`create function doze() returns void language sql as 'select pg_sleep(5)'`)
  const dozing = owner.rpc('doze').then((answer: any) => answer)
  const broken = () =>
    backend.sql(`
      select pg_terminate_backend(pid) from pg_stat_activity
      where query like '%doze%' and wait_event = 'PgSleep' and pid <> pg_backend_pid()`)
  await expect.poll(broken).toHaveLength(1)
  expect((await dozing).error.code).toBe('57P01')
  expect((await owner.from('parts').select('id')).data).toHaveLength(4)
})
