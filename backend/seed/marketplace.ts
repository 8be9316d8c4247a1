import type { Connection } from '../database'
import { insert, table } from './insert'
import { ago, at, day, firm, idOf, otherFirm } from './world'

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

export async function marketplace(connection: Connection): Promise<void> {
  const { rows: services } = await connection.query<Service>('select id, trade_key, key from trade_services')
  await insert(connection, 'trade_services', [
    { client_id: firm, trade_key: 'hvac', key: 'radiant', label_en: 'Radiant floor', label_fr: 'Plancher radiant' },
  ])
  await insert(connection, 'marketplace_acceptances', [
    {
      client_id: firm,
      accepted_by: firm,
      accepted_at: at(-60, 12),
      terms_version: 'mkt-v0-draft',
      fee_schedule_version: 1,
    },
  ])
  await insert(
    connection,
    'marketplace_services',
    services
      .filter(({ trade_key, key }) => ['plumbing', 'hvac'].includes(trade_key) && key !== 'other')
      .map(({ id }) => ({ client_id: firm, service_id: id })),
  )
  await insert(connection, 'business_credentials', [
    { client_id: firm, kind: 'licence', number: 'Calgary 1180-44712', verified_status: 'verified' },
    { client_id: firm, kind: 'insurance', number: 'FM-2203871' },
    { client_id: firm, kind: 'wcb', number: '7714302' },
  ])
  await insert(
    connection,
    'marketplace_homeowners',
    HOMEOWNERS.map((name, index) => ({
      id: idOf(`homeowner ${name}`),
      name,
      email: `${name.toLowerCase().replace(' ', '.')}@example.com`,
      phone: `(403) 555-016${index}`,
      verified_at: at(-30, 18),
      created_at: at(-30, 18),
    })),
  )
  await insert(
    connection,
    'marketplace_jobs',
    POSTS.map((one) => post(one, services)),
  )
  const met = (...stages: string[]) => POSTS.filter((one) => stages.includes(one.firm!))
  await insert(
    connection,
    'marketplace_job_matches',
    POSTS.filter(({ trade }) => trade !== 'landscaping').map((one) => ({
      ...pair(one),
      opened_at: one.firm && at(-Number(one.days), 20, 30),
    })),
  )
  await insert(
    connection,
    'marketplace_interests',
    met('interest', 'connected', 'hired').map((one) => ({
      ...pair(one),
      message: 'We are ten minutes away and could look at it this week.',
      quote_low: one.band === 'large' ? 5200 : 400,
      quote_high: one.band === 'large' ? 7400 : 900,
      created_at: at(-Number(one.days), 20, 40),
    })),
  )
  await insert(
    connection,
    'marketplace_connections',
    met('connected', 'hired').map((one) => ({
      ...pair(one),
      id: idOf(`connection ${one.title}`),
      fee_schedule_version: 1,
      fee_status: 'waived',
      unlocked: true,
      outcome: one.firm === 'hired' ? 'hired' : undefined,
      created_at: at(1 - Number(one.days), 9, 15),
    })),
  )
  await insert(connection, 'marketplace_messages', [
    said('Gas line to the garage heater', 'homeowner', 'Evenings work best, the gate is open.', 5, 18),
    said('Gas line to the garage heater', 'contractor', 'Marc will come by on his way home to measure.', 5, 19),
    said('Basement drain backs up', 'contractor', 'We can be there in an hour with the camera.', 18, 10),
    said('Basement drain backs up', 'homeowner', 'Please do, the side door is open.', 18, 11),
  ])
  await insert(connection, 'marketplace_outbox', [
    { event: 'job posted', to_email: 'owner@demo.test', status: 'sent', attempts: 1, created_at: at(-2, 20) },
    {
      event: 'interest shown',
      to_email: 'hugh.pemberton@example.com',
      status: 'sent',
      attempts: 1,
      created_at: at(-2, 21),
    },
  ])
  await insert(connection, 'contractor_labour_signals', [
    { client_id: firm, last_gap: 'this_month', gap_frequency: 'monthly', gap_cost: 'delayed_job', trade: 'Gasfitter' },
    { client_id: otherFirm, last_gap: 'last_3_months', gap_frequency: 'seasonal', gap_cost: 'overtime' },
  ])
  await homeFiles(connection)
}

interface Service {
  id: string
  trade_key: string
  key: string
}

const post = (
  { title, trade, service, homeowner, days, band, timing, firm: stage, details }: (typeof POSTS)[number],
  services: Service[],
) => ({
  id: idOf(`post ${title}`),
  homeowner_id: idOf(`homeowner ${homeowner}`),
  title,
  trade_key: trade,
  service_id: services.find(({ trade_key, key }) => trade_key === trade && key === service)!.id,
  status: stage === 'connected' || stage === 'hired' ? stage : 'open',
  budget_band: band,
  timing,
  details,
  city: 'Calgary',
  region: 'Alberta',
  country: 'Canada',
  address: '31 Parkside Lane SW',
  postal: 'T3C 2A4',
  created_at: days === '0' ? ago(4) : at(-Number(days), 19, 45),
  expires_at: at(30 - Number(days), 19, 45),
})

const pair = ({ title }: { title?: string }) => ({ job_id: idOf(`post ${title}`), client_id: firm })

const said = (title: string, sender: string, body: string, days: number, hour: number) => ({
  connection_id: idOf(`connection ${title}`),
  sender,
  body,
  created_at: at(-days, hour),
})

/** A customer who keeps a file of their home. */
async function homeFiles(connection: Connection): Promise<void> {
  await insert(connection, 'home_links', [
    {
      client_id: firm,
      homeowner_id: idOf('homeowner Elise Tremayne'),
      customer_id: idOf('customer Yvonne Leclerc'),
      created_at: `${day(-16)}T18:00Z`,
    },
  ])
}
