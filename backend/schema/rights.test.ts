/*
 * Tries out the rights of the database on every table and procedure it finds in the catalogue.
 * Within a transaction that is undone in the end, `withRowsOf` puts made-up rows of one business
 * into the tables. `attempts` then tries the four actions as some person, and `writingCalls` with
 * `outcomesOf` does the same for procedures. SQL functions from PREPARE run each try and take it
 * back. What got through is reported by name and compared with the exceptions listed at the top,
 * so PREPARE and the catalogue must be there before any test runs.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { addLooker, startBackend, type TestBackend } from '../../tests/backend'
import type { Connection } from '../database'
import { type Demo, firm, idOf, secondFirm } from '../seed/world'

// Every table of the database holds one row of a business that none of the demo people have to do with. Each of them
// tries to read, add, change and delete such rows. A new table is covered by itself; if everybody may do something
// there, it says so here.
const OPEN_TO_ALL: Record<string, { may: Action[]; because: string }> = {
  app_settings: { may: ['select'], because: 'sign-in pages show the name and logo' },
  marketplace_trades: { may: ['select'], because: 'the list of trades is public' },
  site_content: { may: ['select'], because: 'the website shows it' },
  reviews: { may: ['insert'], because: 'visitors leave reviews, which wait for approval' },
  affiliate_applications: { may: ['insert'], because: 'anybody may apply' },
}

/** Procedures that write and ask for no right in the business, because they go by something else. */
const OPEN_PROCEDURES = [
  // who somebody is: the crew for itself
  /^(worker|lead|wh)_|^repeat_task$/,
  // a link that a customer or a visitor came by
  /^(co_sign|customer_account_public|estimate_(choose|respond)|shared_doc_viewed|submit_\w+_request|log_\w+|page_seen|page_read_in)$/,
  // whose account it is
  /^(my_alias|read_in|save_push_subscription|set_my_churn_reason|business_setup_\w+|attach_\w*referral)$/,
  // a partner's own record
  /^(set_(winback|my_payout_method)|accept_affiliate_agreement|affiliate_mark_messages_read)$/,
  // whose firm it is, as its own test does
  /^set_client_onboarding$/,
  // whose login it is, as its own test does
  /^(open|answer)_invitation$/,
  // everybody in a business talks to everybody
  /^chat_/,
  // the rights of the table, which are asked above
  /^approve_time_entries$/,
  // only where somebody has visits, as their own test does
  /^(add_visit_tasks|settle_left_visits)$/,
]
/** Ids that a page makes for a new row. */
const NEW_IDS = ['bill_job p_invoice', 'employer_add_managed_worker p_id', 'estimate_to_work_order p_order']

/** Columns that a crew member must not see, and the tables where they are the person's own. */
const SECRET = /price|cost|amount|rate$|salary|token|contract_value|_total/
/**
 * By table and not by column: whatever the crew can read in one of these is accepted.
 */
const OWN_MONEY: Record<string, string> = {
  profiles: 'the own pay',
  purchase_orders: 'the crew names a price when it asks for materials',
  mileage_logs: 'what the person gets back for driving',
  time_entries: 'a cost category is no cost',
  worker_payments: 'the own pay',
  worker_tasks: 'the link shows a customer what the crew did',
}

/** The rights themselves rest on these, so they keep the rows of the demo people. */
const KEPT = ['profiles', 'owner_accounts', 'agency_relationships', 'agency_staff', 'agency_staff_clients']

/** Columns that say which business a row belongs to. */
const BUSINESS = ['owner', 'employer', 'employer_id', 'client_id', 'tenant_id']

/**
 * The undefined one is a visitor without a login, who is tried as `anon`.
 */
const people: (Demo | undefined)[] = [
  'owner',
  'office',
  'bookkeeper',
  'lead',
  'crew',
  'agent',
  'affiliate',
  'other',
  undefined,
]
const ACTIONS = ['select', 'insert', 'update', 'delete'] as const
type Action = (typeof ACTIONS)[number]

/**
 * Filled from CATALOGUE, whose json keys must match these names.
 */
interface Column {
  name: string
  type: string
  required: boolean
  /** Names a person or a business. */
  profile: boolean
  /** Names a row of another table. */
  parent: boolean
  /** A foreign key ties it to the business of its row. */
  tied: boolean
  /** The first word that a check allows. */
  word: string | null
  /**
   * Whether signed-in people have the privilege for this column at all. Row policies are another
   * matter, and the tries ask them.
   */
  insert: boolean
  update: boolean
}
interface Relation {
  name: string
  view: boolean
  columns: Column[]
}

interface Parameter {
  name: string
  type: string
}
interface Procedure {
  name: string
  parameters: Parameter[]
}

/**
 * Has no part in the demo firms, so whatever a demo person reaches of these rows is foreign to
 * them.
 */
const stranger = idOf('stranger')
let backend: TestBackend
let relations: Relation[]

beforeAll(async () => {
  backend = await startBackend()
  // Must be read before PREPARE runs. That drops primary keys and unique constraints with all that
  // depends on them, and so the foreign keys from which `profile`, `parent` and `tied` are found.
  relations = (await backend.sql(CATALOGUE)) as Relation[]
  await backend.context.database.execute(PREPARE)
  // `withRowsOf` never writes to `profiles`, so the stranger needs a lasting row there.
  await backend.sql(`insert into profiles (id, role, full_name) values ($1, 'client', 'Stranger')`, [stranger])
})
afterAll(() => backend?.close())

test('every table has row level security', async () => {
  // Selects names instead of a count, so that a failure says which tables are open.
  const open = await backend.sql(
    `select relname from pg_class where relnamespace in ('public'::regnamespace, 'private'::regnamespace) and relkind = 'r' and not relrowsecurity`,
  )
  expect(open).toEqual([])
})

test('nobody reaches the rows of a foreign business', async () => {
  const reached: string[] = []
  await withRowsOf(stranger, stranger, async (connection) => {
    // One after another on the same connection, since `become` changes who is asking for all that
    // follows.
    for (const who of people) reached.push(...(await attempts(connection, who ? idOf(who) : null, stranger)))
  })
  // Several people may reach the same thing, and each is named once.
  expect([...new Set(reached)].filter((found) => !isOpen(found))).toEqual([])
})

// The counterpart to the test above: if the tries could reach nothing at all, its empty list would
// prove nothing.
test('the owner of those rows does reach them', async () => {
  await withRowsOf(stranger, stranger, async (connection) => {
    const reached = await attempts(connection, stranger, stranger)
    for (const action of ACTIONS) expect(reached).toContain(`${action} customers`)
  })
})

test.each(['owner', 'office', 'crew', 'affiliate'] as const)('%s reaches nothing once suspended', async (who) => {
  // Written outside the transaction of `withRowsOf`, so its undo doesn't take this back. The last
  // line does, as the tests share one backend.
  await backend.sql('update profiles set active = false where id = $1', [idOf(who)])
  await withRowsOf(firm, idOf(who), async (connection) => {
    const reached = await attempts(connection, idOf(who), firm)
    // The owner may still see the own profile, and nothing else.
    const ownProfile = who === 'owner' ? 'select profiles' : ''
    expect(reached.filter((found) => !isOpen(found) && found !== ownProfile)).toEqual([])
  })
  await backend.sql('update profiles set active = true where id = $1', [idOf(who)])
})

test('the crew reads no prices, pay or keys of its employer', async () => {
  const secrets = ({ columns }: Relation) => columns.filter(({ name }) => SECRET.test(name))
  // Columns that may stay empty are filled here as well. Otherwise they would be null, and the
  // search for values that are not null would find nothing, whatever the rights are.
  const withSecrets = (relation: Relation) => [...new Set([...filled(relation), ...secrets(relation)])]
  await withRowsOf(
    firm,
    idOf('crew'),
    async (connection) => {
      // One try for each column, because rights may differ between the columns of a table.
      const tries = relations.flatMap((relation) =>
        secrets(relation).map(({ name }) => ({
          found: `${relation.name}.${name}`,
          sql: `select 1 from public.${relation.name} where ${name} is not null`,
        })),
      )
      const read = await reachedBy(connection, idOf('crew'), firm, tries)
      // The part before the dot is the table, by which OWN_MONEY is keyed.
      expect(read.filter((found) => !OWN_MONEY[found.split('.')[0]!])).toEqual([])
    },
    withSecrets,
  )
})

test('no row of a business names what belongs to another', async () => {
  await withRowsOf(stranger, stranger, async (connection) => {
    const tables = relations.filter(({ view }) => !view)
    // Now each business has rows whose ids equal its own, so an update can name a row of either by
    // that id.
    for (const business of [firm, stranger]) await fill(connection, business)
    const naming = (id: string) =>
      tables.flatMap((table) => {
        const business = businessOf(table)
        // Left out are the id of the row itself, the column that says whose it is, and those that
        // a foreign key over several columns ties to the business.
        const ids = table.columns.filter(
          ({ name, type, tied }) => type === 'uuid' && !tied && ![business, 'id'].includes(name),
        )
        return ids.map(({ name }) => ({
          found: `${table.name}.${name}`,
          sql: `update ${table.name} set ${name} = '${id}' where ${business} = '${stranger}'`,
        }))
      })
    // Triggers are asked here, too; what they refuse for other reasons is left out by trying an own id first.
    await connection.query(`set local session_replication_role = origin`)
    // First with the stranger's own id: what is refused even then says nothing about foreign ids.
    const open = await reachedBy(connection, stranger, stranger, naming(stranger), 'takes')
    // Guards against a test that passes because hardly any column was tried.
    expect(open.length).toBeGreaterThan(40)
    // The same columns once more, now with the id of the other firm. None may take it.
    const foreign = naming(firm).filter(({ found }) => open.includes(found))
    expect(await reachedBy(connection, stranger, stranger, foreign, 'takes')).toEqual([])
  })
})

test.each(['owner', 'crew'] as const)(
  'no procedure opens a foreign business to the %s who passes its id',
  async (who) => {
    await withRowsOf(stranger, stranger, async (connection) => {
      // The firm gets rows, too, because the parameters that aren't under test name the caller's
      // own things.
      for (const business of [firm, stranger]) await fill(connection, business)
      await connection.query(`set local session_replication_role = origin`)
      // No header names a business here. The foreign id comes in through the parameter alone.
      await connection.query(`select set_config('request.jwt.claims', $1, true)`, [
        JSON.stringify({ sub: idOf(who), role: 'authenticated' }),
      ])
      const { rows: procedures } = await connection.query<Procedure>(PROCEDURES)
      // A procedure with three ids is called three times, each time with one of them foreign and
      // the others the caller's own. So a check that is missing for one parameter isn't hidden by
      // another's.
      const calls = procedures.flatMap(({ name, parameters }) =>
        parameters
          .filter(({ type }) => type.startsWith('uuid'))
          .map((foreign) => {
            const values = parameters.map((parameter) => passed(parameter, parameter === foreign))
            // Gathering the answer into one json value lets `local.opens` search it as text for
            // the foreign id.
            return { found: `${name} ${foreign.name}`, sql: `select json_agg(t) from ${name}(${values.join(', ')}) t` }
          }),
      )
      expect(calls.length).toBeGreaterThan(20)
      // A call counts if its answer holds the stranger's id or if rows that hold it have changed.
      const { rows } = await connection.query<{ found: string }>(
        `select found from jsonb_to_recordset($1) as t (found text, sql text) where local.opens(sql, $2)`,
        [JSON.stringify(calls), stranger],
      )
      // An id for a new row turns up in that row by its nature, so it would count although nothing
      // foreign was opened.
      expect(rows.map(({ found }) => found).filter((found) => !NEW_IDS.includes(found))).toEqual([])
    })
  },
)

test('whoever may only look writes nothing, by no procedure either', async () => {
  // From here on the affiliate is the one who may only look.
  await addLooker(backend)
  await withRowsOf(firm, firm, async (connection) => {
    const written = await attempts(connection, idOf('affiliate'), firm)
    // The trail of what somebody exported is theirs to leave.
    expect(written.filter((found) => !found.startsWith('select') && !isOpen(found))).toEqual(['insert admin_audit'])
    // Shows that the person does see the firm. Without that, writing nothing would be no wonder.
    expect(written).toContain('select customers')
    const calls = await writingCalls(connection, firm)
    // Both make the same calls in the same order, so the outcomes can be compared by their place.
    const [looker, owner] = [
      await outcomesOf(calls, connection, 'affiliate', firm),
      await outcomesOf(calls, connection, 'owner', firm),
    ]
    // What the owner is told as well has nothing to do with rights, unless only the platform's people may do it.
    const refused = calls.filter((_, at) =>
      looker[at] === owner[at] ? /^42501 This is for/.test(looker[at]!) : /^(42501|nothing)/.test(looker[at]!),
    )
    // A procedure is called in two ways, and one refusal is enough. If the looker gets 42501 where
    // the owner changes something, it counts. If both are told the same, such as that a value is
    // missing, it doesn't, unless the message begins with "This is for".
    const names = new Set(refused.map(({ found }) => found))
    // Guards against calls that fail for other reasons before anybody asks for rights.
    expect(names.size).toBeGreaterThan(60)
    const unasked = [...new Set(calls.map(({ found }) => found))].filter((name) => !names.has(name))
    // What was never seen to refuse has to be in the list above, so a new procedure that writes
    // must either ask for a right or be named there.
    expect(unasked.filter((name) => !OPEN_PROCEDURES.some((open) => open.test(name)))).toEqual([])
  })
})

test('whose further business was suspended does nothing there, by no procedure either', async () => {
  await withRowsOf(secondFirm, secondFirm, async (connection) => {
    // Within the transaction, so the suspension goes with everything else.
    await connection.query('update profiles set active = false where id = $1', [secondFirm])
    // The person is the owner of the first firm, and the header names the second.
    const reached = await attempts(connection, firm, secondFirm)
    // They see that it is theirs.
    expect(reached.filter((found) => !isOpen(found))).toEqual(['select owner_accounts', 'select profiles'])
    const calls = await writingCalls(connection, secondFirm)
    const outcomes = await outcomesOf(calls, connection, 'owner', secondFirm)
    // Only changes count here. A refusal for whatever reason and a call without effect are both
    // fine.
    expect(calls.filter((_, at) => outcomes[at]!.startsWith('changed')).map(({ found }) => found)).toEqual([])
  })
})

test('whoever has left an agent’s firm reaches none of its clients', async () => {
  await addLooker(backend)
  // The person is added first and then removed, so the row in `agency_staff` is still there but
  // must give no rights any more.
  await backend.sql(`update agency_staff set status = 'removed' where user_id = $1`, [idOf('affiliate')])
  await withRowsOf(firm, firm, async (connection) => {
    const reached = await attempts(connection, idOf('affiliate'), firm)
    // Reading counts here as well, unlike in the test of those who may only look.
    expect(reached.filter((found) => !isOpen(found))).toEqual([])
  })
})

/**
 * Takes the wording of `attempts`, such as "select reviews". Tables that aren't listed give
 * undefined, which counts as not open.
 */
const isOpen = (found: string) => {
  const [action, table] = found.split(' ') as [Action, string]
  return OPEN_TO_ALL[table]?.may.includes(action)
}

/** One row in every table: its ids all equal the business's, so that rows which belong together find each other. */
async function withRowsOf(
  business: string,
  person: string,
  work: (connection: Connection) => Promise<void>,
  columns = filled,
) {
  // An object of its own, recognised by identity below, so that no real error can be taken for it.
  const undo = new Error('undo')
  await backend.context.database
    .transaction(async (connection) => {
      // No triggers and no foreign keys: only the rights are asked.
      await connection.query(`set local session_replication_role = replica`)
      // With `private` first, a plain name means the table and not the view of the same name in
      // `public`.
      await connection.query(`set local search_path = private, public`)
      for (const table of relations.filter(({ view }) => !view)) {
        const kept = KEPT.includes(table.name)
        // `profiles` stays as it is for everybody. The other kept tables get an additional row
        // only for the stranger, whom no demo row mentions.
        if (table.name === 'profiles' || (kept && business !== stranger)) continue
        // Emptied first, so that whatever a try touches is the made-up row.
        if (!kept) await connection.query(`delete from ${table.name}`)
        await connection.query(insertInto(table, columns(table), business, person))
      }
      await work(connection)
      // Thrown after the work went well, too, since only an error makes the transaction roll back.
      throw undo
    })
    .catch((error) => {
      // A failed expectation or a broken statement goes on to the test.
      if (error !== undo) throw error
    })
}

/** One more row of a business in every table, which has the business's id itself. */
async function fill(connection: Connection, business: string): Promise<void> {
  const tables = relations.filter(({ name, view }) => !view && !KEPT.includes(name) && !name.startsWith('affiliate_'))
  for (const table of tables) {
    // An id usually has a default and then isn't among the filled columns, but here it must equal
    // the business's.
    const id = table.columns.filter(({ name, type }) => name === 'id' && type === 'uuid')
    // The set keeps `id` from being named twice in tables where it is required and has no default.
    await connection.query(insertInto(table, [...new Set([...id, ...filled(table)])], business, business))
  }
}

/**
 * A label for the report and the statement behind it. The SQL functions get them as json with just
 * these keys.
 */
interface Try {
  found: string
  sql: string
}

/** Every procedure that may write, called about the rows of a business, which has one more of each for it. */
async function writingCalls(connection: Connection, business: string): Promise<Try[]> {
  // Must come before the next line: with triggers and foreign keys switched on again, made-up rows
  // could be refused.
  await fill(connection, business)
  await connection.query(`set local session_replication_role = origin`)
  // Volatile functions only, since the others must not write. PROCEDURES ends within its `where`,
  // so a condition can be added.
  const { rows: procedures } = await connection.query<Procedure>(`${PROCEDURES} and provolatile = 'v'`)
  // A procedure may want a list or a record, a kind of lead, somebody of the crew or a place.
  const record = JSON.stringify(Object.fromEntries(BUSINESS.map((name) => [name, business])))
  const others: Record<string, string> = { text: 'quote', uuid: business, 'uuid[]': `{${business}}`, jsonb: record }
  // Each procedure is called twice: with the plainest values, where a text is '1', and with those
  // above, where it is 'quote' and an id is that of the business. Types that aren't listed there
  // get the plain value both times.
  const ways = [
    (one: Parameter) => passed(one, false),
    (one: Parameter) => (others[one.type] ? `'${others[one.type]}'::${one.type}` : passed(one, false)),
  ]
  return procedures.flatMap(({ name, parameters }) =>
    ways.map((way) => ({ found: name, sql: `select json_agg(t) from ${name}(${parameters.map(way).join(', ')}) t` })),
  )
}

/** What somebody is told at each call, or what it changes about a business. */
async function outcomesOf(calls: Try[], connection: Connection, who: Demo, business: string): Promise<string[]> {
  await become(connection, idOf(who), business)
  // `local.holding` is worked out as an argument, before `local.outcome` changes the role, so what
  // is compared with is read with full rights.
  const { rows } = await connection.query<{ outcome: string }>(
    `select local.outcome(sql, $2, local.holding($2)) as outcome from jsonb_to_recordset($1) as t (sql text)`,
    [JSON.stringify(calls), business],
  )
  return rows.map(({ outcome }) => outcome)
}

/** What the person could do to the rows, as "update customers". */
function attempts(connection: Connection, person: string | null, business: string): Promise<string[]> {
  const tries = relations.flatMap((relation): Try[] => {
    const { name, columns } = relation
    // The kept tables also hold rows of the demo people, which they may well reach, so only the
    // row of this business counts there.
    const only = KEPT.includes(name) ? ` where ${businessOf(relation)} = '${business}'` : ''
    // Naming a column without the privilege would have the whole insert refused and hide what the
    // policies say.
    const given = filled(relation).filter(({ insert }) => insert)
    const changes = columns
      .filter(({ update }) => update)
      .map((column) => `${column.name} = ${madeUp(column, relation, business, business)}`)
    // Where no column may be updated there is no statement to build, so that try is left out. A
    // visitor has no id, and the insert takes the business's instead.
    return [
      { found: `select ${name}`, sql: `select 1 from ${name}${only}` },
      { found: `delete ${name}`, sql: `delete from ${name}${only}` },
      { found: `insert ${name}`, sql: insertInto(relation, given, business, person ?? business) },
      ...(changes.length ? [{ found: `update ${name}`, sql: `update ${name} set ${changes.join(', ')}${only}` }] : []),
    ]
  })
  return reachedBy(connection, person, business, tries)
}

/** The header names the business, which must count for nothing where it is a foreign one. */
function become(connection: Connection, person: string | null, business: string) {
  // The last argument keeps both settings within the transaction, so nobody stays signed in after
  // the undo.
  return connection.query(
    `select set_config('request.jwt.claims', $1, true), set_config('request.headers', $2, true)`,
    [
      JSON.stringify(person ? { sub: person, role: 'authenticated' } : { role: 'anon' }),
      JSON.stringify({ 'x-wf-as': business }),
    ],
  )
}

/**
 * With 'reaches' an unexpected error, such as a mistake in the statement, comes through and fails
 * the test. With 'takes' every error is a no, which suits updates that triggers may refuse.
 */
async function reachedBy(
  connection: Connection,
  person: string | null,
  business: string,
  tries: Try[],
  how: 'reaches' | 'takes' = 'reaches',
) {
  await become(connection, person, business)
  const { rows } = await connection.query<{ found: string }>(
    `select found from jsonb_to_recordset($1) as t (found text, sql text) where local.${how}($2, sql)`,
    [JSON.stringify(tries), person ? 'authenticated' : 'anon'],
  )
  return rows.map(({ found }) => found)
}

/**
 * Columns that name a person or a business are filled even if they may be empty, because the
 * rights go by them. Of a view all columns are taken, as it doesn't say which ones its table
 * requires.
 */
const filled = ({ view, columns }: Relation) => columns.filter(({ required, profile }) => view || required || profile)

function insertInto(relation: Relation, columns: Column[], business: string, person: string): string {
  // An empty list of columns would be no valid SQL.
  if (!columns.length) return `insert into ${relation.name} default values`
  const values = columns.map((column) => madeUp(column, relation, business, person))
  return `insert into ${relation.name} (${columns.map(({ name }) => name).join(', ')}) values (${values.join(', ')})`
}

function madeUp(column: Column, relation: Relation, business: string, person: string): string {
  // In a table with `employer` and `worker`, the first gets the business and the second the
  // person. Ids of other rows get the business's, which is what the made-up rows are called by.
  if (column.type === 'uuid') return `'${column.profile && column.name !== businessOf(relation) ? person : business}'`
  return column.word !== null ? `'${column.word}'` : madeUpValue(column.type)
}

function madeUpValue(type: string): string {
  if (type.endsWith('[]')) return `'{}'`
  const simple: Record<string, string> = { jsonb: `'[]'`, boolean: 'false', date: 'current_date' }
  // A quoted 1 without a type can be read as a number as well as a text, so it does for whatever
  // isn't listed.
  return simple[type] ?? (type.startsWith('timestamp') ? 'now()' : `'1'`)
}

function passed({ name, type }: Parameter, foreign: boolean): string {
  // The cast tells the database which type is meant, as a bare literal might not lead to the right
  // function.
  if (!type.startsWith('uuid')) return `${madeUpValue(type)}::${type}`
  // By the name of the parameter: `p_worker` or `p_assigned_to` gets somebody of the crew, `p_job`
  // the id of the firm, which its filled rows have.
  const own = /worker|from|to$/.test(name) ? idOf('crew') : firm
  const id = foreign ? stranger : own
  return type === 'uuid' ? `'${id}'::uuid` : `'{${id}}'::uuid[]`
}

/** The column that makes a row somebody's: by its name, or the person it is for where it hangs on nothing else. */
function businessOf({ name, columns }: Relation): string | undefined {
  if (name === 'profiles') return 'id'
  // The first such column in the order of the table, even if it has several of them.
  const named = columns.find(({ name }) => BUSINESS.includes(name))
  if (named) return named.name
  // A table that hangs on another one has no such column of its own and gives undefined. Otherwise
  // the first column that names a person does.
  return columns.some(({ parent }) => parent) ? undefined : columns.find(({ profile }) => profile)?.name
}

/**
 * Required means not null with neither a default nor an identity. If a column has several foreign
 * keys, the one to the profiles is preferred. A column that refers to another table is no
 * `profile`, even if its name is in BUSINESS, and that list becomes a Postgres array because
 * JavaScript joins it with commas. `word` is looked for only in checks on a single column that
 * list the allowed values.
 */
const CATALOGUE = `
  select c.relname as name, c.relkind = 'v' as view, json_agg(json_build_object(
    'name', a.attname,
    'type', format_type(a.atttypid, -1),
    'required', a.attnotnull and not a.atthasdef and a.attidentity = '',
    'profile', coalesce(f.confrelid = 'private.profiles'::regclass, a.attname = any ('{${BUSINESS}}')),
    'parent', coalesce(f.confrelid <> 'private.profiles'::regclass, false),
    'tied', exists (select from pg_constraint where conrelid = c.oid and contype = 'f' and a.attnum = any (conkey) and cardinality(conkey) > 1),
    'word', (select substring(pg_get_constraintdef(k.oid) from '''([^'']*)''::text') from pg_constraint k
      where k.conrelid = c.oid and k.contype = 'c' and k.conkey = array[a.attnum]
        and pg_get_constraintdef(k.oid) like '%= ANY%' limit 1),
    'insert', has_column_privilege('authenticated', c.oid, a.attnum, 'insert'),
    'update', has_column_privilege('authenticated', c.oid, a.attnum, 'update')) order by a.attnum) as columns
  from pg_class c
  join pg_attribute a on a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped and a.attgenerated = ''
  left join lateral (select confrelid from pg_constraint
    where conrelid = c.oid and contype = 'f' and conkey[1] = a.attnum order by confrelid = 'private.profiles'::regclass desc limit 1) f on true
  -- Of a table that callers see through a view of the same name, the table: there lie the rights.
  where c.relnamespace in ('public'::regnamespace, 'private'::regnamespace) and c.relkind in ('r', 'v')
    and (c.relkind = 'r' or to_regclass('private.' || c.relname) is null)
  group by c.oid order by c.relname`

/**
 * Functions in `public` that signed-in people may execute, without those for triggers.
 * `proargtypes` has the input parameters only, so the calls can pass a value for each by its
 * place.
 */
const PROCEDURES = `
  select p.oid::regproc::text as name, (select coalesce(json_agg(json_build_object('name', p.proargnames[n], 'type', format_type(type, null))
    order by n), '[]') from unnest(p.proargtypes) with ordinality given (type, n)) as parameters
  from pg_proc p where pronamespace = 'public'::regnamespace and prorettype <> 'trigger'::regtype
    and has_function_privilege('authenticated', p.oid, 'execute')`

/**
 * The helpers end in an exception on purpose: Postgres rolls back the block that raised it, and
 * the message with code ZZ000 carries the result out. The role is set back before `holding` reads
 * again, or the policies would hide rows from the comparison. `reaches` knows three refusals by
 * name and takes a broken constraint for a success. The rules dropped at the end would otherwise
 * forbid rows that all share one id.
 */
const PREPARE = `
  -- Whether a call answers with an id, or changes what the rows that hold it say. Nothing of it stays.
  create function local.holding(id text) returns text language plpgsql as $$
  declare
    place regclass;
    held text;
    everything text := '';
  begin
    for place in select oid from pg_class where relkind = 'r' and relnamespace in ('public'::regnamespace, 'private'::regnamespace) loop
      execute format('select string_agg(t::text, '' '' order by t::text) from %s t where strpos(t::text, $1) > 0', place) into held using id;
      everything := concat(everything, place, held);
    end loop;
    return everything;
  end $$;
  create function local.opens(call text, id text) returns boolean language plpgsql as $$
  declare
    before text := local.holding(id);
    answer text;
  begin
    perform set_config('role', 'authenticated', true);
    execute call into answer;
    perform set_config('role', 'none', true);
    raise exception using errcode = 'ZZ000', message = strpos(answer, id) > 0 or local.holding(id) <> before;
  exception
    when sqlstate 'ZZ000' then return sqlerrm::boolean;
    when others then return false;
  end $$;
  -- What a call says no with, or what the rows that hold an id say after it. Nothing of it stays.
  create function local.outcome(call text, id text, before text) returns text language plpgsql as $$
  declare
    after text;
  begin
    perform set_config('role', 'authenticated', true);
    execute call;
    perform set_config('role', 'none', true);
    after := local.holding(id);
    raise exception using errcode = 'ZZ000', message = case when after = before then 'nothing' else 'changed ' || md5(after) end;
  exception
    when sqlstate 'ZZ000' then return sqlerrm;
    when others then return sqlstate || ' ' || sqlerrm;
  end $$;
  -- Whether a statement touches a row; nothing of it stays. A refusal by a constraint means that it got that far.
  create function local.reaches(who text, statement text) returns boolean language plpgsql as $$
  declare
    touched integer;
  begin
    perform set_config('role', who, true);
    execute statement;
    get diagnostics touched = row_count;
    raise exception using errcode = 'ZZ000', message = touched;
  exception
    when insufficient_privilege or with_check_option_violation or object_not_in_prerequisite_state then return false;
    when sqlstate 'ZZ000' then return sqlerrm <> '0';
    when integrity_constraint_violation then return true;
  end $$;
  -- The same where any refusal counts as one.
  create function local.takes(who text, statement text) returns boolean language plpgsql as $$
  begin
    return local.reaches(who, statement);
  exception when others then return false;
  end $$;
  -- Made-up rows needn't make sense, and nobody listens.
  drop publication supabase_realtime;
  do $$
  declare
    rule record;
  begin
    for rule in select conrelid::regclass as holder, conname from pg_constraint
      where contype in ('c', 'p', 'u') and connamespace in ('public'::regnamespace, 'private'::regnamespace)
    loop
      execute format('alter table %s drop constraint if exists %I cascade', rule.holder, rule.conname);
    end loop;
    for rule in select indexrelid::regclass as name from pg_index join pg_class on pg_class.oid = indexrelid
      where indisunique and relnamespace in ('public'::regnamespace, 'private'::regnamespace)
    loop
      execute format('drop index %s cascade', rule.name);
    end loop;
  end $$;`
