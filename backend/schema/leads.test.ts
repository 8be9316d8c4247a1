/*
 * Checks what happens to requests for work once a business takes them up: as a job, as a customer,
 * or both, and under which kind of work. The calls are made as office, crew or outsiders, and the
 * stored rows are then read with SQL. The tests run in order on one backend and build on each
 * other, since a request that was opened in one is known to be opened in the next. Two further
 * tests cover the list of services and the question put to those who cancel.
 */
import { randomUUID } from 'node:crypto'
import { beforeAll, expect, test } from 'vitest'
import { startBackend, type TestBackend } from '../../tests/backend'
import { firm, idOf, known, otherFirm } from '../seed/world'

let backend: TestBackend
// The returned function is the teardown, which vitest runs after the last test. It exists only
// once the backend has started, so it needs no check for an unset one.
beforeAll(async () => {
  backend = await startBackend()
  return () => backend.close()
})

/**
 * Seeded requests have ids derived from a name, so a test can point to one without looking it up.
 */
const lead = (name: string) => idOf(`request ${name}`)
/**
 * The least that a job is opened with. Tests spread this and put their own values after it, since
 * a later key replaces an earlier one.
 */
const details = {
  name: 'Hot water tank',
  address: '1834 Bowness Road NW',
  date: null,
  start: null,
  end: null,
  worker: null,
}

test('a request becomes one job, with its customer, its words and its kind of work', async () => {
  const office = backend.client('office')
  // Looked up by its key, because the id of a service isn't known beforehand.
  const [kind] = await backend.sql(`select id from trade_services where key = 'water_heater'`)
  // A function and not a stored promise, so that each call sends a request of its own.
  const open = () =>
    office.rpc('open_lead_as_job', {
      p_source: 'quote',
      p_id: lead('Tyler Osgood'),
      p: {
        ...details,
        date: '2030-05-04',
        start: '08:30',
        worker: idOf('crew'),
        service_id: kind!.id,
      },
    })
  // Sent together, as when two people in the office press the button at once. Exactly one may make
  // the job, and the other must be told which job there is.
  const answers = await Promise.all([open(), open()])
  // Either call may win, so both lists are sorted before they are compared. The message names the
  // job, so the loser can find it.
  expect(answers.map(({ error }) => error?.message ?? null).sort()).toEqual(
    [null, 'This request has already been opened as the job "Hot water tank".'].sort(),
  )
  expect(answers.find(({ data }) => data)?.data).toMatchObject({ project: false, category: 'Plumbing — Water heater' })
  // The joins reach the job's customer and its request in one go. A second job would give a second
  // row, so the comparison with a list of one also proves that there is just one. The date is cast
  // to text to keep the driver from turning it into a Date.
  const jobs = await backend.sql(
    `select j.name, j.notes, scheduled_date::text, scheduled_start_time, lead_worker, j.trade_key, classified_by, phase, c.email, r.status
     from private.jobs j join customers c on c.id = j.customer_id join quote_requests r on r.id = j.source_quote_id
     where source_quote_id = $1`,
    [lead('Tyler Osgood')],
  )
  // The notes carry the words of the request. The kind of work counts as classified by a human
  // because a service was picked, and phase is null because this isn't a project.
  expect(jobs).toEqual([
    {
      name: 'Hot water tank',
      notes: expect.stringContaining('The tank is from 2009'),
      scheduled_date: '2030-05-04',
      scheduled_start_time: '08:30',
      lead_worker: idOf('crew'),
      trade_key: 'plumbing',
      classified_by: 'human',
      phase: null,
      email: 'tyler.osgood@example.com',
      status: 'quoted',
    },
  ])
})

test('whoever asked for work becomes one customer, however often and from wherever it is pressed', async () => {
  const add = async (name: string, who: 'office' | 'crew' = 'office') =>
    backend.client(who).rpc('add_lead_as_customer', { p_request: lead(name) })
  // Three calls at once, one new customer: true means that this call made it, false that it was
  // there already. Sorted, that reads false, false, true.
  const many = await Promise.all([add('Mei-Ling Chow'), add('Mei-Ling Chow'), add('Mei-Ling Chow')])
  expect(many.map(({ data }) => data).sort()).toEqual([false, false, true])
  // Matches on email and owner, so a customer entered twice would come back as two rows and fail
  // the comparison.
  const found = `select c.name, r.status from quote_requests r join customers c on c.email = r.email and c.owner = r.owner where r.id = $1`
  expect(await backend.sql(found, [lead('Mei-Ling Chow')])).toEqual([{ name: 'Mei-Ling Chow', status: 'contacted' }])
  // Opened as a job above, which made the customer.
  expect((await add('Tyler Osgood')).data).toBe(false)
  // The status remains 'quoted': adding the customer afterwards must not set a request back to
  // 'contacted' once a job has come of it.
  expect(await backend.sql(found, [lead('Tyler Osgood')])).toEqual([{ name: 'Tyler Osgood', status: 'quoted' }])
  expect((await add('Gerald Novak', 'crew')).error?.message).toContain("don't have the right")
})

test('a namesake on file is somebody else, unless their phone number says that they are not', async () => {
  // Puts a customer with the request's own name on file first, with the given phone, and then asks
  // for the request to be added. The result tells whether the two were taken for one person.
  const add = async (name: string, phone: string) => {
    await backend.sql(
      `insert into customers (owner, name, phone) select owner, customer_name, $2 from quote_requests where id = $1`,
      [lead(name), phone],
    )
    return (await backend.client('office').rpc('add_lead_as_customer', { p_request: lead(name) })).data
  }
  const [asked] = await backend.sql('select phone from quote_requests where id = $1', [lead('Gerald Novak')])
  // The first has the request's own number with +1 in front, so the same person is found and
  // nothing is added. The second has another number, so the equal name isn't enough and a new
  // customer is made.
  expect([await add('Gerald Novak', `+1 ${asked!.phone}`), await add('Brad Siemens', '555-0100')]).toEqual([
    false,
    true,
  ])
})

test('of two buildings with one manager a request is for the one that it names, else for the older', async () => {
  // Both share one email, so the email alone can't decide. The creation dates a month apart settle
  // which of them is the older.
  await backend.sql(
    `insert into customers (owner, name, email, created_at)
     values ($1, 'Alder Court', 'manager@homes.test', '2026-01-01'), ($1, 'Birch Court', 'manager@homes.test', '2026-02-01')`,
    [firm],
  )
  // Ordinality numbers the names as they are listed, and sorting by it puts each answer in the
  // place of its question. A name that found no customer would drop out of the join and leave the
  // list too short.
  const found = await backend.sql(
    `select c.name from unnest(array['Alder Court', 'birch court ', 'Jo Manager', null]) with ordinality asked (name, place)
     join customers c on c.id = wf.known_customer($1, asked.name, 'Manager@homes.test', null) order by place`,
    [firm],
  )
  // Case and trailing space don't matter, so 'birch court ' finds its building. The third name
  // matches neither and the fourth is null, so both fall to the customer from January.
  expect(found.map(({ name }) => name)).toEqual(['Alder Court', 'Birch Court', 'Alder Court', 'Alder Court'])
})

test('a request of somebody whose name alone is on file waits until the office has said who it is', async () => {
  const office = backend.client('office')
  const [request] = await backend.sql(
    `insert into quote_requests (owner, customer_name, email, phone, service) values ($1, 'Ana Roy', 'ana@roy.test', '403-555-0177', 'Tap') returning id`,
    [firm],
  )
  // The first is in this business and has a mobile number that differs from the request's phone.
  // The second has the same name but belongs to the other firm, and must stay out of it
  // throughout.
  const [ana, strange] = await backend.sql(
    `insert into customers (owner, name, mobile) values ($1, ' ana roy', '403-555-0100'), ($2, 'Ana Roy', null) returning id`,
    [firm, otherFirm],
  )
  const add = async (p_customer: string) =>
    (await office.rpc('add_lead_as_customer', { p_request: request!.id, p_customer })).data
  const open = (customer: string) =>
    office.rpc('open_lead_as_job', { p_source: 'quote', p_id: request!.id, p: { ...details, customer } })
  // Null is neither true nor false here: nothing was done, and the office has to choose. The check
  // that follows shows that no customer was added or changed meanwhile.
  expect([await add(''), (await open('')).data]).toEqual([null, null])
  // Compares names in the form that wf.as_sought gives them, so ' ana roy' with its leading space
  // and any 'Ana Roy' added since would both be listed.
  const anas = () =>
    backend.sql(`select id, email, phone, mobile from customers where wf.as_sought(name) = 'ana roy' and owner = $1`, [
      firm,
    ])
  expect(await anas()).toEqual([{ id: ana!.id, email: null, phone: null, mobile: '403-555-0100' }])
  expect((await open(ana!.id)).error).toBeNull()
  // The chosen customer gets the email they lacked. Their mobile stays, and the request's
  // different number isn't put into phone either.
  expect(await anas()).toEqual([{ id: ana!.id, email: 'ana@roy.test', phone: null, mobile: '403-555-0100' }])
  expect(await backend.sql('select customer_id from private.jobs where source_quote_id = $1', [request!.id])).toEqual([
    { customer_id: ana!.id },
  ])
  // Nobody reaches into another business, and who is known by now isn't asked about.
  expect([await add(strange!.id), await add('')]).toEqual([false, false])
  expect(await backend.sql('select email from customers where id = $1', [strange!.id])).toEqual([{ email: null }])
})

test('a project starts at the first stage without a date, for the customer the business already has', async () => {
  // Puts the known customer's email on the request in capitals. Finding them must ignore case, and
  // must go by the email, since the request bears another name.
  await backend.sql(`update quote_requests set email = upper($1) where id = $2`, [
    known.customer.email,
    lead('Mei-Ling Chow'),
  ])
  // Made by someone from the agency on behalf of the firm, so the customer has to be sought among
  // the firm's and not the agency's own. A date is sent on purpose, to show that a project doesn't
  // take it over.
  const { data, error } = await backend.client('agent', { actFor: firm }).rpc('open_lead_as_job', {
    p_source: 'quote',
    p_id: lead('Mei-Ling Chow'),
    p: { ...details, date: '2030-05-04', trade_key: 'plumbing', service_id: null, as_project: true },
  })
  expect(error).toBeNull()
  expect(data).toMatchObject({ project: true, category: 'Plumbing' })
  const [job] = await backend.sql(
    'select customer_id, phase, scheduled_date, classified_by from private.jobs where source_quote_id = $1',
    [lead('Mei-Ling Chow')],
  )
  // Without a service the category is the bare trade, and classified_by stays null although a
  // trade was given. Phase 1 is where a project begins.
  expect(job).toEqual({ customer_id: known.customer.id, phase: 1, scheduled_date: null, classified_by: null })
})

test('a job whose answer got lost is the same one when it is sent again, as it was corrected', async () => {
  // The caller picks the job's id before sending. That is what lets a repeated call be told from a
  // second attempt to open the same request.
  const id = randomUUID()
  const open = (p: object) =>
    backend.client('office').rpc('open_lead_as_job', { p_source: 'quote', p_id: lead('Brad Siemens'), p })
  expect((await open({ ...details, id })).error).toBeNull()
  // The same id again means the first answer got lost. The call succeeds and takes the corrected
  // name, date and worker, instead of being refused as a duplicate.
  const again = await open({ ...details, id, name: 'Softener', date: '2030-05-04', worker: idOf('crew') })
  expect(again).toMatchObject({ error: null, data: { id, name: 'Softener' } })
  // With another id it is a different job and is refused. The message already has the corrected
  // name, so the correction was stored.
  expect((await open({ ...details, id: randomUUID() })).error?.message).toContain('opened as the job "Softener"')
  const jobs = await backend.sql(
    'select id, status, visit_no, scheduled_date::text, lead_worker from private.jobs where source_quote_id = $1',
    [lead('Brad Siemens')],
  )
  const visit = { status: null, visit_no: expect.any(String), scheduled_date: '2030-05-04', lead_worker: idOf('crew') }
  expect(jobs).toEqual([{ id, ...visit }])
})

test('a homeowner who chose the business becomes a customer once the contact is unlocked', async () => {
  const [met] = await backend.sql('select id from marketplace_connections where job_id = $1', [
    idOf('post Gas line to the garage heater'),
  ])
  const connection = met!.id
  // Reads the connection's state anew with each call, so the same request is refused, accepted and
  // refused again as the rows change between the calls.
  const open = () =>
    backend.client('owner').rpc('open_lead_as_job', { p_source: 'marketplace', p_id: connection, p: details })
  // Locked is tried first, because once a job has been made the refusal would be that it has
  // already been opened.
  await backend.sql('update marketplace_connections set unlocked = false where id = $1', [connection])
  expect((await open()).error?.message).toContain('locked')
  await backend.sql('update marketplace_connections set unlocked = true where id = $1', [connection])
  expect((await open()).error).toBeNull()
  expect((await open()).error?.message).toContain('already been opened')
  const [job] = await backend.sql('select customer_name from private.jobs where source_connection_id = $1', [
    connection,
  ])
  expect(job).toEqual({ customer_name: 'Marcus Webb' })
  // Differs from the address in details on purpose: where the customer lives must come from what
  // they posted, not from what the office typed for the job.
  const place = { address: '31 Parkside Lane SW', city: 'Calgary', province: 'Alberta', postal_code: 'T3C 2A4' }
  const placeOf = () =>
    backend.sql(
      `select address, city, province, postal_code, country from customers where owner = $1 and name = 'Marcus Webb'`,
      [firm],
    )
  expect(await placeOf()).toEqual([{ ...place, country: 'Canada' }])
  // Who is a customer already lives where the office knows them to.
  await backend.sql(`update customers set city = 'Airdrie', country = null where name = 'Marcus Webb'`)
  // The job has to go first, since a connection that has one is refused. The customer remains, and
  // that is whom the second opening must find.
  await backend.sql('delete from private.jobs where source_connection_id = $1', [connection])
  expect((await open()).error).toBeNull()
  // Neither the changed city nor the emptied country is filled in again. What the office has on
  // file stands, even where it is null.
  expect(await placeOf()).toEqual([{ ...place, city: 'Airdrie', country: null }])
})

test('whoever is on a job reads what its customer wrote, and nothing that the office noted', async () => {
  // One statement makes two jobs, one from a quote request and one from a marketplace connection.
  // Each half of the union leaves the other source null. Both get the same office note, which must
  // not turn up below.
  const jobs = await backend.sql(
    `insert into private.jobs (employer, name, customer_name, notes, lead_worker, scheduled_date, source_quote_id, source_connection_id)
     select $1, 'Asked for', 'Webb household', 'Slow payer', $2, current_date, quote, connection from (
       select id as quote, null::uuid as connection from quote_requests where id = $3
       union all select null, id from marketplace_connections where job_id = $4) asked returning id`,
    [firm, idOf('crew'), lead('Amanda Reyes'), idOf('post Gas line to the garage heater')],
  )
  // Keeps only the papers of these two jobs, as the crew may have others from the seed.
  const papersOf = async (who: 'crew' | 'lead') => {
    const { data } = await backend.client(who).rpc('crew_views', { p_parts: ['papers'], p_today: null })
    return (data as any).papers.filter(({ job_id }: { job_id: string }) => jobs.some(({ id }) => id === job_id))
  }
  // Order doesn't matter here. The notes must be the customer's own words, so the office's remark
  // in either place would fail.
  expect(await papersOf('crew')).toEqual(
    expect.arrayContaining([
      { job_id: expect.anything(), title: 'Webb household', note: expect.stringContaining('Eleven devices') },
      { job_id: expect.anything(), title: 'Webb household', note: 'Thirty feet along the fence side.' },
    ]),
  )
  // The other worker isn't on these jobs and gets none of their papers, though they work for the
  // same business.
  expect(await papersOf('lead')).toEqual([])
})

test('leads and crew of others are out of reach', async () => {
  // Gives the error message, or undefined if the call went through, in which case the toContain
  // check fails.
  const refusal = async (who: 'other' | 'crew' | 'owner', p: object) =>
    (
      await backend
        .client(who)
        .rpc('open_lead_as_job', { p_source: 'quote', p_id: lead('Gerald Novak'), p: { ...details, ...p } })
    ).error?.message
  expect(await refusal('other', {})).toContain("don't have the right")
  expect(await refusal('crew', {})).toContain("don't have the right")
  // The owner may open the request, so the refusal is about the worker alone: a job can't be given
  // to somebody from outside the business.
  expect(await refusal('owner', { worker: idOf('kyle') })).toContain("doesn't work for this business")
})

test('a business chooses from the common kinds of work and its own', async () => {
  // Marks a business's own entries with a star, so that one list of strings shows order, names and
  // origin together.
  const labels = async (who: 'owner' | 'crew' | 'other') =>
    ((await backend.client(who).rpc('my_trade_services', { p_trade: 'hvac' })).data as any[]).map(
      ({ label_en, own }) => label_en + (own ? ' ★' : ''),
    )
  const common = ['Furnace repair or replacement', 'Boiler', 'Air conditioning', 'Something else']
  expect(await labels('other')).toEqual(common)
  const owner = backend.client('owner')
  const add = (p_label: string, p_trade = 'hvac') => owner.rpc('add_trade_service', { p_trade, p_label })
  expect((await add(' Heat pump ')).data).toMatchObject({ label_en: 'Heat pump', own: true })
  // Both spellings must return the very row that was made before, with the same id, and not a new
  // one for each way of writing it.
  expect((await add('HEAT PUMP')).data).toEqual((await add('Heat pump')).data)
  // What the common list already has isn't copied into the business's own. 'boiler' comes back as
  // the shared 'Boiler', with own false.
  expect((await add('boiler')).data).toMatchObject({ label_en: 'Boiler', own: false })
  expect((await add(' ')).error?.message).toBe('Enter a name for this kind of work.')
  expect((await add('Sculpture', 'art')).error?.message).toContain('Choose the trade')
  // Own entries follow the common ones, and the crew sees what the owner added. Heat pump stands
  // there once after three attempts; the radiant floor was on file before this test.
  expect(await labels('crew')).toEqual([...common, 'Heat pump ★', 'Radiant floor ★'])
  // A client without a name is nobody signed in. They get an empty list and not an error.
  expect((await backend.client().rpc('my_trade_services', { p_trade: null as any })).data).toEqual([])
})

// Several rows hold words that could fit two kinds. 'Water heater leaks' goes to the heater and
// not to leak repair, and a roof leak goes to roofing, with no service after the trade.
test.each([
  ['Leaking tap in the kitchen, water everywhere', 'Plumbing — Leak repair'],
  ['Water heater leaks', 'Plumbing — Water heater'],
  ['Roof leak after the storm', 'Roofing'],
  ['Replace a 17-year-old furnace', 'Heating and cooling — Furnace repair or replacement'],
  ['Office cleaning, twice a week', 'Cleaning'],
  ['Réparation d’une fuite sous l’évier', 'Plumbing — Leak repair'],
  ['Fence repair', undefined],
  ['', undefined],
])('%s is %s', async (text, label) => {
  const { data } = await backend.client('owner').rpc('suggest_classification', { p_text: text })
  // Where nothing fits there is no label, and the optional access turns a null answer into the
  // undefined that the table expects.
  expect((data as any)?.label).toBe(label)
})

test('who cancelled is asked once for the reason, which the referring partner sees', async () => {
  const owner = backend.client('other')
  const needed = async () => (await owner.rpc('churn_survey_needed')).data
  // An active subscription comes first, to show that nobody is asked while they still pay. Only
  // the change to 'canceled' brings up the question.
  await backend.sql(`insert into subscriptions (user_id, status) values ($1, 'active')`, [otherFirm])
  expect(await needed()).toBe(false)
  await backend.sql(`update subscriptions set status = 'canceled' where user_id = $1`, [otherFirm])
  // The reason is kept on the referral, so there has to be one. If the pair is there already, the
  // insert does nothing.
  await backend.sql(
    `insert into affiliate_referrals (affiliate_id, subject_type, subject_id) values ($1, 'client', $2) on conflict do nothing`,
    [idOf('affiliate'), otherFirm],
  )
  expect(await needed()).toBe(true)
  await owner.rpc('set_my_churn_reason', { p_reason: 'Too expensive' })
  // A second reason is sent after the first but doesn't replace it: 'Too expensive' is what the
  // referral shows, and the question doesn't come up again.
  await owner.rpc('set_my_churn_reason', { p_reason: 'Other' })
  expect(await needed()).toBe(false)
  const reasons = await backend.sql('select churn_reason from affiliate_referrals where subject_id = $1', [otherFirm])
  expect(reasons).toEqual([{ churn_reason: 'Too expensive' }])
})
