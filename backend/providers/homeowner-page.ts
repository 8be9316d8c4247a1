import { html, type Markup } from '../../src/core/html'
import type { Context, Service } from '../context'
import { Refusal, readBody } from '../http'
import { howToOpen } from '../stand-ins'
import styles from './homeowner.css?inline'
import { aboutCode, askForCode, takeCode } from './homeowner-code'
import { localPage } from './page'

interface Posted {
  id: string
  title: string
  status: string
  city: string
  /**
   * The homeowner's name, joined in from their own table.
   */
  name: string
}

interface Reply {
  business: string
  company: string
  message: string | null
  quote_low: number | null
  quote_high: number | null
  /**
   * Null until the job and this business have a connection. `replyOf` chooses by it between the
   * form for messages and the button for choosing.
   */
  connection: string | null
  outcome: string | null
  /**
   * Oldest first, and an empty list rather than null when there is no connection or nothing was
   * written.
   */
  said: { sender: string; body: string }[]
}

/** What each button of a job does: the same that the homeowners' site would tell. */
const EVENTS: Record<string, [call: string, ...fields: string[]]> = {
  choose: ['homeowner_chooses($1, $2)', 'job', 'business'],
  write: ['homeowner_writes($1, $2)', 'connection', 'text'],
  hire: ['homeowner_hires($1)', 'connection'],
}

/** Stands in for the homeowners' site, so that a business that tries the marketplace finds somebody there: `/homeowner/<job>`.
 * Under `/homeowner/code` somebody recommends a business. */
export const homeownerPage: Service = async (request, { path, sender, context }) => {
  if (!sender.standIns) return page('Homeowners', html`<h1>This page is closed</h1>${howToOpen}`, 404)
  // Checks only the shape, 36 hex digits or hyphens. For any other path the id is null, which
  // `act` takes as a wish to post a new job.
  const id = /^\/[0-9a-f-]{36}$/.test(path) ? path.slice(1) : null
  let fault = ''
  if (request.method === 'POST') {
    try {
      const form = new URLSearchParams((await readBody(request, 10_000)).toString('utf8'))
      // Either a fresh code or a job's id comes back, and both serve as the last part of the
      // address to go to.
      const to = await (path === '/code' ? takeCode(context, form) : act(context, id, form))
      // A 303 makes the browser fetch the next page with GET, so reloading it doesn't post the
      // form again.
      return new Response(null, { status: 303, headers: { location: `/homeowner/${to}` } })
    } catch (error) {
      // A `Refusal` is left to the caller. Any other error becomes a message above the page, which
      // is then drawn as for a GET, with the forms back at their preset values.
      if (error instanceof Refusal) throw error
      fault = (error as Error).message
    }
  }
  // Matches at the end of the path: `/HM123456` gives `HM123456`. Without a match the empty list
  // leaves `code` undefined, and the choice below falls through to the job or the list.
  const [code] = /HM\d{6}$/.exec(path) ?? []
  const content =
    path === '/code' ? askForCode : await (code ? aboutCode(context, code) : id ? jobOf(context, id) : allOf(context))
  return page('Homeowners', html`${fault && html`<p class="msg err" role="alert">${fault}</p>`}${content}`)
}

/**
 * Without a job it posts a new one and returns its id; with one it carries out the button pressed
 * and returns the same id, so the redirect leads back to that job.
 */
async function act({ database }: Context, job: string | null, form: URLSearchParams): Promise<string> {
  if (!job) {
    // `allOf` builds each option as the trade's key, a space and the service's id, so neither part
    // may contain a space.
    const [trade_key, service_id] = (form.get('kind') ?? '').split(' ')
    const homeowner = { name: form.get('name'), email: form.get('email'), phone: form.get('phone'), verified: true }
    const told = {
      trade_key,
      service_id,
      homeowner,
      budget_band: 'small',
      timing: 'this_week',
      region: 'Alberta',
      country: 'Canada',
    }
    // These four come from the form under the same names that the JSON uses; budget, timing and
    // region above aren't asked for and stay fixed.
    const typed = Object.fromEntries(['title', 'city', 'address', 'details'].map((name) => [name, form.get(name)]))
    const { rows } = await database.query<{ id: string }>('select homeowner_posts_job($1) as id', [
      JSON.stringify({ ...told, ...typed }),
    ])
    return rows[0]!.id
  }
  // A missing or unknown `do` counts as `write`. The SQL text comes from `EVENTS`, while what was
  // posted travels as parameters in the order of the fields: `choose` runs `select
  // homeowner_chooses($1, $2)` with the job from the path and the posted `business`.
  const [call, ...fields] = EVENTS[form.get('do') ?? ''] ?? EVENTS.write!
  await database.query(
    `select ${call}`,
    fields.map((name) => (name === 'job' ? job : form.get(name))),
  )
  return job
}

async function allOf({ database }: Context): Promise<Markup> {
  // Neither query needs the other's result, so they run together; if one fails, the page fails.
  const [jobs, kinds] = await Promise.all([
    database.query<Posted>(
      `select j.id, title, status, city, h.name from marketplace_jobs j join marketplace_homeowners h on h.id = homeowner_id order by j.created_at desc limit 50`,
    ),
    database.query<{ value: string; label: string }>(
      `select t.key || ' ' || s.id as value, t.label_en || ' — ' || s.label_en as label from trade_services s join marketplace_trades t on t.key = trade_key
       where client_id is null and s.active and t.active order by t.sort, s.sort`,
    ),
  ])
  // `name` is also the id that the label points to and the key under which `act` finds the value.
  const field = (name: string, label: string, value = '') =>
    html`<div class="field"><label for="${name}">${label}</label><input id="${name}" name="${name}" value="${value}" required></div>`
  return html`<h1>Homeowners’ jobs</h1>
    <p>Be a homeowner: post a job, or open one to see which businesses replied. Or <a href="/homeowner/code">recommend a business</a>.</p>
    <ul>${jobs.rows.map(({ id, title, status, city, name }) => html`<li><a href="/homeowner/${id}">${title}</a> <small>${name}, ${city} · ${status}</small></li>`)}</ul>
    <h2>Post a job</h2>
    <form method="post">
      ${field('title', 'What needs doing', 'Outdoor tap freezes')}
      <div class="field"><label for="kind">Kind of work</label><select id="kind" name="kind">${kinds.rows.map(({ value, label }) => html`<option value="${value}">${label}</option>`)}</select></div>
      ${field('city', 'Town', 'Calgary')}${field('address', 'Address', '12 Elm Court')}${field('details', 'Details', 'It drips on the inside, too.')}
      ${field('name', 'Your name', 'Petra Voss')}${field('email', 'Your email', 'petra.voss@example.com')}${field('phone', 'Your phone', '(403) 555-0155')}
      <button class="btn full">Post the job</button>
    </form>`
}

async function jobOf({ database }: Context, id: string): Promise<Markup> {
  const { rows } = await database.query<Posted>(
    'select j.id, title, status, city, h.name from marketplace_jobs j join marketplace_homeowners h on h.id = homeowner_id where j.id = $1',
    [id],
  )
  const job = rows[0]
  // An unknown id gets this text with status 200, as `page` is called without another status.
  if (!job) return html`<h1>There is no such job</h1><p><a href="/homeowner/">All jobs</a></p>`
  // The left join keeps businesses that showed interest but have no connection yet; those that
  // withdrew are left out. The casts turn the quotes into numbers for `toFixed`.
  const replies = await database.query<Reply>(
    `select i.client_id as business, wf.company(i.client_id) ->> 'business_name' as company, message, quote_low::float, quote_high::float,
       c.id as connection, outcome, (select coalesce(json_agg(m order by m.created_at), '[]') from marketplace_messages m where connection_id = c.id) as said
     from marketplace_interests i left join marketplace_connections c on c.job_id = i.job_id and c.client_id = i.client_id
     where i.job_id = $1 and i.withdrawn_at is null order by i.created_at`,
    [id],
  )
  return html`<p><a href="/homeowner/">All jobs</a></p><h1>${job.title}</h1><p class="muted">${job.name}, ${job.city} · ${job.status}</p>
    ${replies.rows.length ? replies.rows.map((reply) => replyOf(job, reply)) : html`<p>No business has replied yet. Show interest as one of them, then reload this page.</p>`}`
}

function replyOf(
  { status }: Posted,
  { business, company, message, quote_low, quote_high, connection, outcome, said }: Reply,
): Markup {
  // Only null is dropped, so a quote of 0 still shows. 200 and 350 become “$200.00 – $350.00”, 200
  // and null just “$200.00”.
  const estimate = [quote_low, quote_high].filter((amount) => amount !== null).map((amount) => `$${amount.toFixed(2)}`)
  // Limits choosing and hiring only: once there is a connection, messages can be sent whatever the
  // job's status.
  const isOpen = status === 'open' || status === 'connected'
  // Sending and hiring share one form, and the pressed button's `do` tells them apart. The text
  // field's id includes the connection because several replies may stand on one page.
  return html`<h2>${company}</h2>
    ${message && html`<p>“${message}”</p>`}${estimate.length > 0 && html`<p>Estimate: ${estimate.join(' – ')}</p>`}
    <ul>${said.map(({ sender, body }) => html`<li><b>${sender === 'homeowner' ? 'You' : company}:</b> ${body}</li>`)}</ul>
    ${
      connection
        ? html`<form method="post"><input type="hidden" name="connection" value="${connection}">
          <div class="field"><label for="text-${connection}">Message</label><input id="text-${connection}" name="text"></div>
          <button class="btn quiet full" name="do" value="write">Send</button>
          ${isOpen && outcome !== 'hired' && html`<button class="btn full" name="do" value="hire">Hire ${company}</button>`}</form>`
        : isOpen &&
          html`<form method="post"><input type="hidden" name="business" value="${business}"><button class="btn full" name="do" value="choose">Choose ${company}</button></form>`
    }`
}

/**
 * The status is 200 unless given, which only the closed page does.
 */
function page(title: string, content: Markup, status = 200): Response {
  const body = html`<main class="homeowner">
    <section class="panel">${content}</section>
    <footer>This page stands in for the homeowners’ own site.</footer>
  </main>`
  return localPage(title, body, { status, styles })
}
