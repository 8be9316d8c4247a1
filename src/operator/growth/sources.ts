/*
 * Shows which channels brought tenants, and below that each tenant with its first touch. One
 * database call returns both lists: `draw` writes the channels as rows of its own and hands the
 * tenants to the held table `touches`. Both name a channel through `nameOf`, so a code reads the
 * same in either place. The view is exported, because the growth view opens it and reloads it with
 * its own figures.
 */
import { inCurrencyOf } from '../../business/locale/countries'
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { shortMoney } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { heldTable } from '../../core/lists/held'
import { $ } from '../../core/page'
import { view } from '../../core/view'

interface Channel {
  channel: string
  attributed: number
  attributed_30d: number
  activated: number
  paying_now: number
  connections: number
  hires: number
  revenue: number
  fees: number
  rewards: number
}

interface Touched {
  id: string
  business: string | null
  email: string | null
  excluded: boolean
  first_touch: string
  code: string | null
  first_touch_at: string
  signed_up: string
  subscription_status: string | null
  stripe: boolean
  events: number
  paid_total: number
  currency: string
}

/**
 * Keys are the codes that the database returns as `channel` and `first_touch`.
 */
const CHANNELS: Record<string, string> = {
  affiliate: 'Partners (affiliate)',
  client_referral: 'Refer & save',
  homeowner_stage1: 'Homeowner referral (Stage 1)',
  homeowner: 'Homeowner connection (Stage 2)',
  marketplace: 'Homeowner marketplace',
}
/**
 * `Object.hasOwn` keeps a code such as "constructor" from finding something that every object
 * inherits. A code without a label is shown as it is.
 */
const nameOf = (channel: string) => (Object.hasOwn(CHANNELS, channel) ? CHANNELS[channel] : channel)

/**
 * Carries the reason from `read` to `blank`, which gets no error handed to it.
 */
let failure = ''

/** Which channel brought whom, and what came of it. */
export const sources = view<{ channels: Channel[]; tenants: Touched[] }>({
  id: 'growth-sources',
  ofRecord: true,
  unread: 'Where tenants came from could not be loaded.',
  async read() {
    const { data, error } = await supa.rpc('admin_acquisition_overview')
    failure = explain(error?.message ?? '')
    if (error) throw new Error(failure)
    return data as unknown as { channels: Channel[]; tenants: Touched[] }
  },
  draw({ channels, tenants }) {
    // The notice for no channels takes the place of the rows, while `touches` has its own text for
    // an empty list.
    draw($('growth-channels'), channels.length ? html`${channels.map(row)}` : note('No attributed tenants yet.'))
    touches.show(tenants)
  },
  blank: () => draw($('growth-channels'), note(`Couldn't load: ${failure}`)),
})

/**
 * The notice spans 8 columns, as many as `row` has cells; a column added there must be counted
 * here, too.
 */
const note = (text: string) => html`<tr data-nohit><td colspan="8">${text}</td></tr>`

function row(channel: Channel): Markup {
  const { attributed, attributed_30d, connections, hires } = channel
  // Connections and hires are shown for the marketplace alone, and other channels get a dash even
  // if their counts are 0. The note on the last 30 days appears from 1 upwards, so 12 attributed
  // with 3 of them recent reads "12 (+3 in 30 d)".
  return html`<tr>
    <td class="ac-title"><b>${nameOf(channel.channel)}</b></td>
    <td class="num ac-third" data-label="Attributed">${attributed}${attributed_30d > 0 && html` <span class="muted">(+${attributed_30d} in 30 d)</span>`}</td>
    <td class="num ac-third" data-label="Activated">${channel.activated}</td>
    <td class="num ac-third" data-label="Paying now">${channel.paying_now}</td>
    <td class="num" data-label="Connections / hires">${channel.channel === 'marketplace' ? `${connections} / ${hires}` : '—'}</td>
    <td class="num ac-third" data-label="Revenue">${shortMoney(channel.revenue, '$')}</td>
    <td class="num ac-third" data-label="Fees">${shortMoney(channel.fees, '$')}</td>
    <td class="num ac-third" data-label="Rewards">${shortMoney(channel.rewards, '$')}</td></tr>`
}

/**
 * `sort` names the field itself, not the text in the cell: payments go by the number in
 * `paid_total`, whatever their formatted text looks like.
 */
const touches = heldTable<Touched>({
  body: 'growth-touches',
  called: 'tenants by first touch',
  columns: [
    { head: 'Tenant', text: ({ business }) => business, cell: named, as: 'ac-title' },
    { head: 'First touch', text: ({ first_touch }) => nameOf(first_touch), cell: firstTouch },
    { head: 'Signed up', text: ({ signed_up }) => signed_up, as: 'date' },
    { head: 'Status', text: statusOf },
    { head: 'Events', text: ({ events }) => events, as: 'num ac-third', sort: 'events' },
    { head: 'Paid through Wrenfold', text: paidOf, as: 'num', sort: 'paid_total' },
  ],
  empty: 'No tenant carries an attribution yet.',
})

function named({ business, email, excluded }: Touched): Markup {
  // A missing business becomes a dash, while a missing email leaves its line out.
  return html`<div><b data-no-tr>${business || '—'}</b>${excluded && html` <span class="pill overdue">excluded</span>`}${
    email && html`<small data-no-tr>${email}</small>`
  }</div>`
}

function firstTouch({ first_touch, code, first_touch_at }: Touched): Markup {
  // `filter(Boolean)` drops a missing code before joining, so that no separator stands alone: with
  // a code it reads "code · date", without one just the date.
  return html`${nameOf(first_touch)}<small data-no-tr>${[code, first_touch_at].filter(Boolean).join(' · ')}</small>`
}

function paidOf({ paid_total, currency }: Touched): string {
  // `shortMoney` gets no symbol here, unlike in `row`, and has to be called inside the callback,
  // where the tenant's currency applies.
  return inCurrencyOf({ currency }, () => shortMoney(paid_total))
}

function statusOf({ subscription_status, stripe }: Touched): string {
  // "past_due" with Stripe reads "past due · Stripe"; a missing or empty status becomes a dash,
  // with the Stripe part still added.
  return `${subscription_status?.replaceAll('_', ' ') || '—'}${stripe ? ' · Stripe' : ''}`
}
