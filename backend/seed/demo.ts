import { randomBytes } from 'node:crypto'
import type { Connection, Database } from '../database'
import type { Settings } from '../settings'
import { books } from './books'
import { catalogue } from './catalogue'
import { comms } from './comms'
import { crew } from './crew'
import { customers } from './customers'
import { estimates } from './estimates'
import { fieldWork } from './field'
import { growth } from './growth'
import { homeowners, introductions } from './homeowners'
import { invoices } from './invoices'
import { jobs } from './jobs'
import { marketplace } from './marketplace'
import { neighbours } from './neighbours'
import { operator } from './operator'
import { partners } from './partners'
import { people } from './people'
import { safety } from './safety'
import { service } from './service'
import { settings } from './settings'
import { warehouse } from './warehouse'
import { logins } from './world'

/** What the demo businesses hold, area by area; later ones may name rows of earlier ones. */
const AREAS: ((connection: Connection, password: string) => Promise<void>)[] = [
  people,
  settings,
  customers,
  catalogue,
  homeowners,
  jobs,
  invoices,
  introductions,
  estimates,
  books,
  fieldWork,
  crew,
  safety,
  service,
  warehouse,
  comms,
  marketplace,
  neighbours,
  partners,
  growth,
  operator,
]

/** Fills a new database with the demo businesses, once. Answers what to print about the sign-ins. */
export async function plantDemo(database: Database, settings: Settings): Promise<string[]> {
  const planted = await database.query(`select from local.facts where name = 'demo'`)
  if (planted.count > 0) return []
  const password = settings.demoPassword ?? randomBytes(9).toString('base64url')
  await database.transaction(async (connection) => {
    for (const area of AREAS) await area(connection, password)
    await connection.query(
      'select wf.claim_job(i) from (select i from invoices i where job_id is not null order by created_at, number) written',
    )
    await connection.query(`insert into local.facts values ('demo', now()::text)`)
  })
  return [
    '',
    `Demo sign-ins, all with the password ${password}`,
    ...Object.keys(logins).map((name) => `  ${name}@demo.test`),
  ]
}

/** Without the setting nobody gets in by the demo sign-ins that an earlier start made: they see every business. */
export async function openDemo(database: Database, open: boolean): Promise<void> {
  await database.query(
    `with changed as (update auth.users set banned_until = case when not $1 then 'infinity'::timestamptz end
       where email like '%@demo.test' and (banned_until is null) <> $1 returning id)
     delete from auth.sessions where user_id in (select id from changed)`,
    [open],
  )
}
