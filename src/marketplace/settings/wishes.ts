import { termsToday } from '../../business/marketplace-terms'
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { fmtDate } from '../../core/format'
import { alsoHalfDone } from '../../core/half-done'
import { draw, html, type Markup } from '../../core/html'
import { $, say } from '../../core/page'
import { pageAll } from '../../core/reading'
import { view } from '../../core/view'
import { counted, dollars, isFree, type Prices } from '../words'
import { keepsSettings } from './rights'

interface Trade {
  key: string
  label_en: string
  pack: string | null
}

interface Service {
  id: string
  trade_key: string
  label_en: string
}

interface Readiness {
  terms_accepted: boolean
  trades: number
  services: number
  cities: number
  ready: boolean
  matching_jobs: number
  open_jobs_total: number
}

interface Stored {
  trades: Trade[]
  services: Service[]
  prices: Prices | null
  /** Nothing while the business never saved its trades. */
  wanted: string[] | null
  pack: string
  does: string[]
  area: { country: string; region: string; city: string; cities: string[] }
  mails: boolean
  readiness: Readiness
  accepted: { id: string; accepted_at: string; terms_version: string; fee_schedule_version: number } | null
}

/** The kinds of work that are ticked, also those of trades that aren't ticked at the moment. */
let does = new Set<string>()
/** Whether somebody has changed something and not saved it. */
let isUnsaved = false
let hasReadTerms = false

/** Which jobs of homeowners a business wants to be sent, and on what terms. */
const wishes = view<Stored>({
  id: 'mkt-panel',
  unread: 'What you told us about homeowner jobs could not be loaded, so it can’t be changed now.',
  read,
  draw(stored) {
    if (!isUnsaved) fill(stored)
    $('mkt-save')!.hidden = !keepsSettings()
    showPrices(stored.prices)
    showStatus(stored)
  },
  respond: {
    trade(_id, stored) {
      changed()
      showWork(stored)
    },
    service(_id, _stored, box) {
      changed()
      const { value, checked } = box as HTMLInputElement
      if (checked) does.add(value)
      else does.delete(value)
    },
    mailJobs: (_id, _stored, box) => switchMails(box as HTMLInputElement),
    saveWishes: save,
    acceptJobs: accept,
    withdrawFromJobs: withdraw,
  },
  wire(element) {
    $('mkt-terms-doc')!.addEventListener('toggle', () => {
      hasReadTerms = true
      if (wishes.data) showStatus(wishes.data)
    })
    element.addEventListener('input', ({ target }) => (target as Element).closest('#mkt-area .grid') && changed())
  },
})

alsoHalfDone(() => isUnsaved)

async function read(business: string): Promise<Stored> {
  const [trades, services, prices, settings, chosen, mails, readiness, accepted] = await Promise.all([
    supa.from('marketplace_trades').select('key, label_en, pack').eq('active', true).order('sort').throwOnError(),
    pageAll((from, to) =>
      supa
        .from('trade_services')
        .select('id, trade_key, label_en')
        .eq('active', true)
        .is('client_id', null)
        .order('trade_key')
        .order('sort')
        .order('id')
        .range(from, to),
    ),
    supa.rpc('marketplace_fee_schedule').throwOnError(),
    supa
      .from('client_settings')
      .select(
        'industry_pack, marketplace_trades, marketplace_country, marketplace_region, marketplace_city, marketplace_cities',
      )
      .eq('client_id', business)
      .maybeSingle()
      .throwOnError(),
    supa.rpc('my_marketplace_services').throwOnError(),
    supa.rpc('marketplace_email_jobs_setting').throwOnError(),
    supa.rpc('my_marketplace_readiness').throwOnError(),
    supa.rpc('marketplace_acceptance', { p_client: business }).throwOnError(),
  ])
  const known = settings.data
  return {
    trades: trades.data,
    services,
    prices: prices.data,
    wanted: known?.marketplace_trades ?? null,
    pack: known?.industry_pack || 'trade',
    does: chosen.data.map(({ service_id }) => service_id!),
    area: {
      country: known?.marketplace_country || 'Canada',
      region: known?.marketplace_region ?? '',
      city: known?.marketplace_city ?? '',
      cities: known?.marketplace_cities ?? [],
    },
    mails: mails.data !== false,
    readiness: readiness.data,
    accepted: accepted.data,
  }
}

function fill(stored: Stored): void {
  const { trades, wanted, pack, area, mails } = stored
  does = new Set(stored.does)
  const isWanted = ({ key, pack: its }: Trade) => (wanted ? wanted.includes(key) : its === pack)
  draw(
    $('mkt-trades'),
    fields(
      html`<div class="ticks">${trades.map(
        (trade) =>
          html`<label class="tick"><input type="checkbox" value="${trade.key}" data-do="trade"${isWanted(trade) && html` checked`}> ${trade.label_en}</label>`,
      )}</div>`,
    ),
  )
  draw(
    $('mkt-area'),
    fields(html`<div class="grid pairs" style="--cols:3">
        <div class="field all" id="mkt-cities-wrap"><label for="mkt-cities">Cities and towns you work in</label>
          <input id="mkt-cities" value="${area.cities.join(', ')}" placeholder="Calgary, Airdrie, Cochrane" autocomplete="off">
          <span class="hint">Separate them with commas. With no cities listed you receive nothing — add at least one to start seeing homeowner jobs.</span></div>
        <div class="field"><label for="mkt-country">Country</label><input id="mkt-country" value="${area.country}" maxlength="80"></div>
        <div class="field"><label for="mkt-region">Province / state <small>(blank = whole country)</small></label><input id="mkt-region" value="${area.region}" maxlength="80"></div>
        <div class="field"><label for="mkt-city">City <small>(shown to homeowners)</small></label><input id="mkt-city" value="${area.city}" maxlength="80"></div>
      </div>
      <label class="tick"><input type="checkbox" id="mkt-email-jobs" data-do="mailJobs"${mails && html` checked`}>
        <span>Email me when a homeowner posts a job in my trades and area <small>(at most 10 a day; the homeowner's contact is never in the email)</small></span></label>`),
  )
  showWork(stored)
}

/** Who may only look sees them and changes nothing. */
const fields = (content: Markup) => html`<fieldset${!keepsSettings() && html` disabled`}>${content}</fieldset>`

const tickedTrades = () =>
  [...$('mkt-trades')!.querySelectorAll<HTMLInputElement>(':checked')].map(({ value }) => value)

function showWork({ trades, services }: Stored): void {
  const ticked = tickedTrades()
  const groups = trades
    .filter(({ key }) => ticked.includes(key))
    .map((trade) => ({ ...trade, offered: services.filter(({ trade_key }) => trade_key === trade.key) }))
    .filter(({ offered }) => offered.length)
  const none = services.length
    ? html`<p>Tick a trade above first — the work list appears here.</p>`
    : html`<p class="msg err">The work catalogue did not load, so nothing can be ticked. Reload the page; if it keeps happening, tell us.</p>`
  draw(
    $('mkt-services'),
    groups.length
      ? fields(
          html`${groups.map(
            ({ label_en, offered }) => html`<h3>${label_en}${
              !offered.some(({ id }) => does.has(id)) &&
              html` <small class="muted">— nothing ticked yet, so no jobs in this trade will reach you</small>`
            }</h3>
              <div class="ticks">${offered.map(
                ({ id, label_en: label }) =>
                  html`<label class="tick"><input type="checkbox" value="${id}" data-do="service"${does.has(id) && html` checked`}> ${label}</label>`,
              )}</div>`,
          )}`,
        )
      : none,
  )
}

function showPrices(prices: Prices | null): void {
  const { bands, version, enabled } = prices ?? {}
  draw($('mkt-terms-text'), html`${termsToday(!enabled || isFree(bands)).map((text) => html`<p>${text}</p>`)}`)
  draw(
    $('mkt-bands'),
    bands
      ? html`${bands.map(({ label, fee }) => html`<tr><td>${label}</td><td class="num">${dollars(fee)}</td></tr>`)}`
      : html`<tr><td colspan="2">Price list not published yet.</td></tr>`,
  )
  const free = 'Every amount is currently $0 — connections are recorded and nothing is charged. '
  $('mkt-terms')!.textContent = bands
    ? `${isFree(bands) ? free : ''}Charged per connection the homeowner chooses, whether or not you win the job. Never for seeing a job or showing interest. Schedule v${version}${enabled ? '' : ' (not yet switched on)'}.`
    : ''
}

function showStatus({ readiness, accepted, prices }: Stored): void {
  const marks = [
    ['terms accepted', readiness.terms_accepted],
    [`trades (${readiness.trades})`, readiness.trades > 0],
    [`work types (${readiness.services})`, readiness.services > 0],
    [`cities (${readiness.cities})`, readiness.cities > 0],
  ] as const
  const total = readiness.open_jobs_total
  draw(
    $('mkt-ready'),
    html`<h3>What matching needs</h3>
      <p class="marks">${marks.map(([label, done]) => html`<span class="pill ${done ? 'paid' : 'overdue'}">${label}</span> `)}</p>
      <p class="note">${
        readiness.ready
          ? `All set — ${readiness.matching_jobs} of ${counted(total, 'open job')} match you right now.`
          : 'Each one is required. These numbers come from what is SAVED, so if a tick does not appear here, it did not save.'
      }</p>`,
  )
  const isOld = accepted && prices && String(prices.version) !== String(accepted.fee_schedule_version)
  draw(
    $('mkt-status'),
    accepted
      ? html`<span class="pill paid">Accepted</span> ${fmtDate(accepted.accepted_at)} · terms ${accepted.terms_version} · schedule v${accepted.fee_schedule_version}
        ${
          isOld &&
          html`<span class="msg warn"><b>The published fee schedule has changed to v${prices.version}.</b> You accepted v${accepted.fee_schedule_version}, so no new fee can apply to you until you read the current one and accept it. Your jobs keep coming either way.</span>`
        }`
      : html`<span class="pill draft">Not accepted</span> — you can browse jobs but not show interest.`,
  )
  const accept = $<HTMLButtonElement>('mkt-accept')!
  accept.hidden = !keepsSettings() || Boolean(accepted && !isOld)
  accept.disabled = !hasReadTerms
  accept.title = hasReadTerms ? '' : 'Read the terms first'
  $('mkt-withdraw')!.hidden = !keepsSettings() || !accepted
}

function changed(saved = false): void {
  isUnsaved = !saved
  $('mkt-save')!.textContent = saved ? 'Save trades & area' : 'Save trades & area *'
  $('mkt-dirty')!.textContent = saved ? '' : 'Not saved yet — press Save trades & area'
}

async function save(): Promise<void> {
  const textOf = (id: string) => $<HTMLInputElement>(id)!.value
  const trades = tickedTrades()
  const cities = textOf('mkt-cities')
    .split(',')
    .map((name) => name.trim())
    .filter(Boolean)
  const area = { p_country: textOf('mkt-country'), p_region: textOf('mkt-region'), p_city: textOf('mkt-city') }
  const steps = [
    ['Not saved: ', () => supa.rpc('set_marketplace_profile', { p_trades: trades, ...area })],
    [
      'Trades and area saved, but the work list was not: ',
      () => supa.rpc('set_marketplace_services', { p_service_ids: [...does] }),
    ],
    ['Saved, but the city list was not: ', () => supa.rpc('set_marketplace_cities', { p_cities: cities })],
  ] as const
  for (const [fault, step] of steps) {
    const { error } = await step()
    if (error) return say('mkt-msg', fault + explain(error.message), 'err')
  }
  changed(true)
  const { data } = await supa.rpc('my_marketplace_readiness')
  say(
    'mkt-msg',
    `Saved.${whatFollows(data, trades.length, cities.join(', ') || area.p_region || 'the whole country')}`,
    'ok',
  )
  await wishes.load()
}

function whatFollows(readiness: Readiness | null, trades: number, area: string): string {
  if (!readiness) return ` ${area}, ${counted(trades, 'trade')}.`
  if (!readiness.terms_accepted) {
    return ` Nothing will match yet: accept the marketplace terms above and jobs in ${area} start appearing.`
  }
  if (!readiness.services) {
    return ' Nothing will match yet: no work types are ticked, and an empty list never means everything.'
  }
  if (!readiness.cities) return ' Nothing will match yet: add at least one town or city you cover.'
  if (!readiness.trades) return ' Nothing will match yet: choose at least one trade.'
  return ` You'll see jobs in ${area} for ${counted(trades, 'trade')} — ${counted(readiness.matching_jobs, 'open job')} match right now.`
}

async function switchMails(box: HTMLInputElement): Promise<void> {
  const isOn = box.checked
  const { error } = await supa.rpc('set_marketplace_email_jobs', { p_on: isOn })
  if (error) {
    box.checked = !isOn
    return say('mkt-msg', `Not saved: ${explain(error.message)}`, 'err')
  }
  wishes.data!.mails = isOn
  const on = "You'll be emailed when a matching job is posted."
  const off = "Job emails switched off. You'll still see jobs in Homeowner jobs and get in-app notices."
  say('mkt-msg', isOn ? on : off, 'ok')
}

async function accept(): Promise<void> {
  say('mkt-msg', 'Recording…')
  const { error } = await supa.rpc('accept_marketplace_terms', {
    p_metadata: { ua: navigator.userAgent.slice(0, 200), page: location.pathname, at: new Date().toISOString() },
  })
  if (error) return say('mkt-msg', `Couldn't record acceptance: ${explain(error.message)}`, 'err')
  await wishes.load()
  say('mkt-msg', "Accepted — recorded with today's date and the schedule version above.", 'ok')
}

async function withdraw(): Promise<void> {
  const { error } = await supa.rpc('withdraw_marketplace_terms')
  if (error) return say('mkt-msg', `Couldn't withdraw: ${explain(error.message)}`, 'err')
  await wishes.load()
  say('mkt-msg', 'Withdrawn. Existing connections stay on record; homeowners can no longer choose you.', 'ok')
}
