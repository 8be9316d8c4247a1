/*
 * Plays out job posts by calling database procedures in the order in which people would act. Each
 * post is made, the firm's identity is taken on, the firm goes as far as the post's stage, the
 * identity is dropped, and MOVE shifts the timestamps back to the post's day. The run needs one
 * transaction around it: the identity lasts no longer than that, and `now()`, by which the last
 * statement finds the fresh notifications, stands still just within one.
 */
import type { Connection } from '../database'
import { table } from './insert'
import { ago, at, firm, idOf } from './world'

/**
 * The position in this list becomes the last digit of the phone number, so a new order changes the
 * numbers. Mail and phone depend on the name alone, which gives Hugh Pemberton the same ones on
 * both of his posts.
 */
const HOMEOWNERS = ['Carla Benedetti', 'Hugh Pemberton', 'Noor Siddiqui', 'Elise Tremayne', 'Marcus Webb']

/** Jobs that homeowners posted. `firm` says how far the plumbers got with them. */
const POSTS = table(`
  title                              | trade       | service      | homeowner       | days | band    | timing     | firm      | details
  Kitchen tap drips day and night    | plumbing    | fixture      | Carla Benedetti | 0    | small   | this_week  |           | Single lever, about twelve years old.
  Two toilets run all the time       | plumbing    | leak         | Noor Siddiqui   | 1    | small   | flexible   | opened    | Parts are fine by us, or new ones if they cost about the same.
  Replace a 17-year-old furnace      | hvac        | furnace      | Hugh Pemberton  | 2    | large   | this_month | interest  | 1,900 square feet, gas, basement. Looking for two quotes.
  Gas line to the garage heater      | plumbing    | gas_line     | Marcus Webb     | 6    | medium  | this_month | connected | Thirty feet along the fence side.
  Basement drain backs up            | plumbing    | drain        | Elise Tremayne  | 19   | medium  | asap       | hired     | Second time this year.
  Spring clean-up and hedge          | landscaping | mowing       | Hugh Pemberton  | 4    | small   | flexible   |           | Corner lot, hedge on two sides.
`)

const SAID = table(`
  title                         | by         | text
  Gas line to the garage heater | homeowner  | Evenings work best, the gate is open.
  Gas line to the garage heater | contractor | Marc will come by on his way home to measure.
  Basement drain backs up       | contractor | We can be there in an hour with the camera.
  Basement drain backs up       | homeowner  | Please do, the side door is open.
`)

/** All that happened about a job, moved to its days: here it happens at once. */
const MOVE = `
  with job as (update marketplace_jobs set created_at = $2::timestamptz, expires_at = $2::timestamptz + interval '30 days' where id = $1),
    opened as (update marketplace_job_matches set opened_at = $2::timestamptz + interval '45 min' where job_id = $1 and opened_at is not null),
    shown as (update marketplace_interests set created_at = $2::timestamptz + interval '55 min' where job_id = $1),
    mailed as (update marketplace_outbox set created_at = $2::timestamptz, status = 'sent', attempts = 1 where job_id = $1),
    met as (update marketplace_connections set created_at = $2::timestamptz + interval '13 hours' where job_id = $1 returning id),
    entered as (update acquisition_ledger set attributed_at = $2::timestamptz + interval '13 hours' where id in (select id from met)),
    known as (update marketplace_homeowners set (created_at, verified_at) = row($2::timestamptz - interval '11 days', $2::timestamptz - interval '11 days') where id = (select homeowner_id from marketplace_jobs where id = $1))
  update marketplace_messages m set created_at = $2::timestamptz + interval '22 hours' + (m.created_at - now()) * 1000
  where connection_id in (select id from met)`

/** What homeowners did on their own site, and the plumbers about it. */
export async function homeownerJobs(connection: Connection): Promise<void> {
  // Trade and service are joined as in "plumbing drain", to be compared with the two columns of
  // POSTS. A pair that isn't found throws at `.id` below.
  const { rows: services } = await connection.query<{ id: string; name: string }>(
    `select id, trade_key || ' ' || key as name from trade_services where client_id is null`,
  )
  // Runs a database function and returns its single value. Two arguments make `$1,$2`, since an
  // array in a template is joined with commas. The procedure's name goes into the SQL text as it
  // is, so it must be a fixed name from the code and never a value.
  const call = async (procedure: string, ...details: unknown[]) => {
    const places = details.map((_, place) => `$${place + 1}`)
    const { rows } = await connection.query<{ answer: string }>(`select ${procedure}(${places}) as answer`, details)
    return rows[0]!.answer
  }
  // The final `true` limits the setting to the current transaction; without an open one it would
  // be gone by the next query.
  const signIn = (claims: string) => call(`set_config`, 'request.jwt.claims', claims, true)

  // `firm` is renamed to `stage`, because the loop also needs the imported `firm`, which is the
  // plumbers' id.
  for (const { title, trade, service, homeowner, days, band, timing, firm: stage, details } of POSTS) {
    const id = idOf(`post ${title}`)
    const person = { name: homeowner, email: mailOf(homeowner!), phone: phoneOf(homeowner!), verified: true }
    const kind = { trade_key: trade, service_id: services.find(({ name }) => name === `${trade} ${service}`)!.id }
    const place = {
      city: 'Calgary',
      region: 'Alberta',
      country: 'Canada',
      address: '31 Parkside Lane SW',
      postal: 'T3C 2A4',
    }
    const job = { id, title, ...kind, ...place, budget_band: band, timing, details, homeowner: person }
    await call('homeowner_posts_job', JSON.stringify(job))

    await signIn(JSON.stringify({ sub: firm }))
    // The stages build on one another: `opened` stops after this call, `interest` adds the offer,
    // `connected` the choice and the messages, and `hired` the hiring. A post without a stage
    // stays as it was posted.
    if (stage) await call('marketplace_job_viewed', id)
    if (stage && stage !== 'opened') {
      const estimate = band === 'large' ? [5200, 7400] : [400, 900]
      await call(
        'marketplace_show_interest',
        id,
        'We are ten minutes away and could look at it this week.',
        ...estimate,
      )
    }
    if (stage === 'connected' || stage === 'hired') {
      const met = await call('homeowner_chooses', id, firm)
      for (const { by, text } of SAID.filter((said) => said.title === title)) {
        await call(by === 'homeowner' ? 'homeowner_writes' : 'marketplace_send', met, text)
      }
      if (stage === 'hired') await call('homeowner_hires', met)
    }
    // Without this the next post would be made under the firm's identity.
    await signIn('')
    // A post of day 0 uses ago(4), as 19:45 today may still be ahead. For the others MOVE counts
    // on from 19:45: opened at 20:30, interest at 20:40, connected at 8:45 the next morning, and
    // messages from 17:45 on. The small gaps between messages are stretched a thousandfold, which
    // keeps their order.
    await connection.query(MOVE, [id, days === '0' ? ago(4) : at(-Number(days), 19, 45)])
  }
  await call('homeowner_links_home', 'yvonne.leclerc@example.com', firm)
  // The bell rang for all of it just now.
  await connection.query('delete from notifications where created_at = now()')
}

/**
 * Replaces the first space and no more, so it suits names of two words. The referrers' addresses
 * are built by the same rule, which gives a person who appears in both places one address.
 */
const mailOf = (name: string) => `${name.toLowerCase().replace(' ', '.')}@example.com`
const phoneOf = (name: string) => `(403) 555-016${HOMEOWNERS.indexOf(name)}`
