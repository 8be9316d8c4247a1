/*
 * Builds the referral side of the demo: businesses brought in by affiliates or by the firm, what
 * they paid, the commissions paid out on that, and a bookkeeping agency with its clients. Nearly
 * all of it derives from the `BROUGHT` table, whose `key` yields ids, emails and paydays.
 * `partners` writes profiles and settings first, then the affiliates and their referrals, and only
 * then replays the payments in stages, since the last step of that replay reads the referrals.
 */
import type { Connection } from '../database'
import { insert, table } from './insert'
import { at, dice, firm, firstOfMonth, idOf, otherFirm } from './world'

/**
 * Businesses that others brought to the platform; nobody signs in to them here. `paid`: how many months they have paid for, where
 * that isn't each until now.
 */
const BROUGHT = table(`
  key        | business                 | owner            | city         | pack        | months | by        | plan       | paid
  masonry    | Badlands Masonry         | Hugo Salter      | Drumheller   | trade       | 11     | affiliate | Pro        |
  glass      | Bow Valley Glass         | Carmen Ruiz      | Canmore      | trade       | 11     | affiliate | Solo       |
  fences     | Parkland Fence & Deck    | Dale Hutchings   | Red Deer     | trade       | 10     | affiliate | Pro        |
  painters   | Two Ladders Painting     | Ife Adeyemi      | Calgary      | trade       | 9      | affiliate | Solo       |
  irrigation | Meltwater Irrigation     | Sigrid Aune      | Medicine Hat | landscaping | 8      | affiliate | Pro        | 5
  electric   | Chinook Spark Electric   | Ana Ferreira     | Calgary      | trade       | 7      | affiliate | Pro        |
  boards     | Level Five Drywall       | Piotr Zielinski  | Calgary      | trade       | 6      | affiliate | Pro        |
  paving     | Cowtown Paving           | Lorne Whitehead  | Calgary      | trade       | 5      | affiliate | Pro yearly |
  security   | Night Owl Security       | Maya Torrance    | Edmonton     | security    | 5      | affiliate | Pro        | 4
  cleaning   | Prairie Sky Cleaning     | Joy Bautista     | Lethbridge   | cleaning    | 4      | affiliate | Pro        |
  homecare   | Kindred Home Care        | Ruth Abernethy   | Lethbridge   | homecare    | 3      | affiliate | Pro        |
  ducts      | Tin Knocker Sheet Metal  | Gord Mackie      | Airdrie      | trade       | 3      | affiliate | Solo       |
  roofing    | Ridgeline Roofing        | Trent Oakley     | Airdrie      | trade       | 2      | affiliate | Pro        |
  stucco     | Hoodoo Stucco            | Elena Petrova    | Brooks       | trade       | 1      | affiliate |            |
  eaves      | Drip Edge Eavestroughing | Colin Mabey      | Airdrie      | trade       | 4      | recruit   | Pro        |
  panes      | Clear Pane Windows       | Asha Pillai      | Okotoks      | cleaning    | 2      | recruit   | Solo       |
  trees      | High Limb Tree Care      | Wes Nakamura     | Cochrane     | landscaping | 1      | newcomer  | Pro        |
  framing    | Foothills Framing        | Karl Brandvold   | Cochrane     | gc          | 3      | firm      | Pro        |
`)

/**
 * `price` is for the whole period of `months`, not for one month. The names must match the `plan`
 * column exactly, as the lookup asserts that it finds one.
 */
const PLANS: Record<string, { price: number; months: number }> = {
  Solo: { price: 39, months: 1 },
  Pro: { price: 79, months: 1 },
  'Pro yearly': { price: 790, months: 12 },
}

/**
 * Keyed by the `by` column. The first three keys are also the texts from which the affiliates' own
 * ids are made, while `firm` is a client that refers another client and is handled apart.
 */
const CODES: Record<string, string> = { affiliate: 'RHYSD', recruit: 'TESSAB', newcomer: 'NIKOL', firm: 'BOWELBOW' }
const CODE = CODES.affiliate!

/** The day on which a business signed up and pays, so many months from this one. */
function payday(key: string, offset: number): string {
  // Month arithmetic is left to `Date.UTC`, which carries a negative month into the year before:
  // in February, an offset of -3 gives month -2, which is November of last year.
  const now = new Date()
  // The position in the table picks the day, so `masonry` pays on the 2nd and `framing`, the last
  // of 18, on the 19th. Reordering rows therefore moves paydays. Beyond the 28th a payday could
  // spill over into the next month, so the table has room for 27 rows.
  const day = 2 + BROUGHT.findIndex((one) => one.key === key)
  return new Date(Date.UTC(now.getFullYear(), now.getMonth() + offset, day, 18)).toISOString()
}

/**
 * The order of the steps matters: `subscriptions` ends by copying dates out of
 * `affiliate_referrals`, which `affiliates` fills.
 */
export async function partners(connection: Connection): Promise<void> {
  // Emails are made from the key and the business name without anything but letters and digits, so
  // `fences` writes from `parklandfencedeck.example`. The two affiliates added at the end have
  // profiles here but no business; their ids are used again as sponsor and referrer.
  await insert(connection, 'private.profiles', [
    ...BROUGHT.map(({ key, business, owner, months }) => ({
      id: idOf(key!),
      role: 'client',
      full_name: owner,
      business,
      email: `${key}@${business!.toLowerCase().replace(/\W/g, '')}.example`,
      review_status: key === 'roofing' ? 'pending' : 'approved',
      created_at: payday(key!, -Number(months)),
    })),
    { id: idOf('recruit'), role: 'affiliate', full_name: 'Tessa Brandt', email: 'tessa.brandt@example.com' },
    { id: idOf('newcomer'), role: 'affiliate', full_name: 'Niko Lindqvist', email: 'niko.lindqvist@example.com' },
  ])
  await insert(
    connection,
    'client_settings',
    BROUGHT.map(({ key, business, city, pack, by }) => ({
      client_id: idOf(key!),
      business_name: business,
      industry_pack: pack,
      city,
      province: 'Alberta',
      country: 'Canada',
      currency: 'CAD',
      referred_by_code: CODES[by!],
    })),
  )
  await affiliates(connection)
  await subscriptions(connection)
  await agents(connection)
  // Clients brought by the firm itself go here instead of into `affiliate_referrals`. The credit
  // follows one month after sign-up: with 3 months, `framing` is created at offset -3 and credited
  // at -2.
  await insert(
    connection,
    'client_referrals',
    BROUGHT.filter(({ by }) => by === 'firm').map(({ key, months }) => ({
      referrer_client_id: firm,
      referred_client_id: idOf(key!),
      code: CODES.firm,
      created_at: payday(key!, -Number(months)),
      credited_at: payday(key!, 1 - Number(months)),
    })),
  )
}

/** A year of what the card account tells, with a payment that went back after the commission on it had been paid out. */
async function subscriptions(connection: Connection): Promise<void> {
  // A row without a plan has never paid and yields no events, which is the case for `stucco`.
  const events = BROUGHT.filter(({ plan }) => plan).flatMap(({ key, months, plan, paid }) => {
    const { price, months: each } = PLANS[plan!]!
    const begun = -Number(months)
    // `end` is the first month without a payment. `irrigation` began at -8 and paid for 5, so it
    // ends at -3 and its payments run from -8 to -4. Without `paid` the end is 1, which takes in
    // the current month.
    const end = paid ? begun + Number(paid) : 1
    const one = { subscription: `sub_${key}`, client_id: idOf(key!) }
    // The count is rounded up, because a period that has begun is paid in full. The yearly plan of
    // `paving` spans 6 months so far, and 6 / 12 becomes one payment, valid until offset 7.
    const payments = Array.from({ length: Math.ceil((end - begun) / each) }, (_, turn) => ({
      ...one,
      kind: 'paid',
      id: `in_${key}_${turn + 1}`,
      amount: price,
      at: payday(key!, begun + turn * each),
      until: payday(key!, begun + (turn + 1) * each),
    }))
    // The refund names the sixth payment of `fences`, made at offset -5. It is dated at -3, on the
    // 4th, just after the payout on the first of that month, so it meets a commission that has
    // already been paid out. Changing the months of `fences` or the payout dates breaks this case.
    return [
      { ...one, kind: 'started', id: one.subscription, plan, at: payday(key!, begun) },
      ...payments,
      ...(key === 'irrigation' ? [{ ...one, kind: 'ended', id: one.subscription, at: payday(key, end) }] : []),
      ...(key === 'fences'
        ? [{ ...one, kind: 'refunded', id: 'in_fences_6', amount: price, at: payday(key, -3) }]
        : []),
    ]
  })
  let told = ''
  // Time is replayed in three stages, so that each payout sees only what had happened by then. ISO
  // texts sort by time, and the bounds put each event into one stage at most. The last stage ends
  // now, which drops a payment of this month whose payday is still to come.
  for (const until of [firstOfMonth(-6), firstOfMonth(-3), new Date().toISOString()]) {
    await insert(
      connection,
      'subscription_events',
      events.filter(({ at }) => at > told && at <= until),
    )
    await connection.query('select wf.run_subscriptions()')
    // The first two bounds are plain dates of ten characters, the last a full timestamp. So
    // nothing is paid out after the last stage, and the commissions earned since then stay open.
    if (until.length === 10) await payOut(connection, until)
    told = until
  }
  // Who hasn't paid yet was brought all the same.
  await connection.query(
    `select wf.note_acquisition('affiliate', id, id, referrer => affiliate_id, code => code)
     from wf.brought join private.profiles on id = subject_id`,
  )
  // Replaces the attribution date with the day the referral was made, months back. Ledger rows
  // without an affiliate referral, such as one for `framing`, keep the date they have.
  await connection.query(
    'update acquisition_ledger l set attributed_at = r.created_at from affiliate_referrals r where l.id = r.subject_id',
  )
}

/**
 * Pays the one affiliate everything still open. The sum must be taken before the commissions are
 * marked, as both statements look for an empty `payout_id`. Thanks to the `group by`, no open
 * commissions means no payout row at all, rather than one with a null amount. The id is made from
 * the date, so two payouts on one day would share it.
 */
async function payOut(connection: Connection, day: string): Promise<void> {
  const id = idOf(`payout ${day}`)
  await connection.query(
    `insert into affiliate_payouts (id, affiliate_id, amount, method, reference, recorded_by, created_at)
     select $1, affiliate_id, sum(amount), 'e_transfer', 'Commission to ' || $4, $3, $4::date from affiliate_commissions
     where affiliate_id = $2 and payout_id is null group by affiliate_id`,
    [id, idOf('affiliate'), idOf('boss'), day],
  )
  await connection.query(
    'update affiliate_commissions set payout_id = $1 where affiliate_id = $2 and payout_id is null',
    [id, idOf('affiliate')],
  )
}

/**
 * The three profiles go in one at a time because each names the one before as its sponsor:
 * `affiliate` brought `recruit`, who brought `newcomer`.
 */
async function affiliates(connection: Connection): Promise<void> {
  const verified = { agreement_version: 'v1', agreement_accepted_at: at(-371, 14), kyc_status: 'verified' }
  await insert(connection, 'affiliate_profiles', [
    {
      ...verified,
      user_id: idOf('affiliate'),
      code: CODE,
      email: 'affiliate@demo.test',
      joined_at: at(-371, 13),
      kyc_legal_name: 'Rhys Owen Delaney',
      kyc_country: 'Canada',
      payout_method: 'e_transfer',
      payout_email: 'rhys.delaney@example.com',
    },
  ])
  await insert(connection, 'affiliate_profiles', [
    {
      user_id: idOf('recruit'),
      code: CODES.recruit,
      email: 'tessa.brandt@example.com',
      sponsor_id: idOf('affiliate'),
      joined_at: at(-160, 10),
    },
  ])
  await insert(connection, 'affiliate_profiles', [
    {
      user_id: idOf('newcomer'),
      code: CODES.newcomer,
      email: 'niko.lindqvist@example.com',
      sponsor_id: idOf('recruit'),
      joined_at: at(-66, 10),
    },
  ])
  // `by` doubles as the text for the affiliate's id and as the key of the code, so both point to
  // the same person.
  await insert(
    connection,
    'affiliate_referrals',
    BROUGHT.filter(({ by }) => by !== 'firm').map(({ key, months, by }) => ({
      affiliate_id: idOf(by!),
      subject_type: 'client',
      subject_id: idOf(key!),
      code: CODES[by!],
      source: 'app-signin',
      created_at: payday(key!, -Number(months)),
      ...(key === 'irrigation' && { churn_reason: 'Only needed it over the summer', winback_status: 'contacted' }),
    })),
  )
  // The message is read at 9:00 and answered at 9:05 the same day. It is about the `roofing`
  // business, so the two should change together.
  await insert(connection, 'affiliate_messages', [
    {
      affiliate_user_id: idOf('affiliate'),
      sender: 'affiliate',
      body: 'A roofer in Airdrie signed up with my link. Does he show on your side?',
      created_at: at(-9, 15),
      read_at: at(-8, 9),
    },
    {
      affiliate_user_id: idOf('affiliate'),
      sender: 'admin',
      body: 'He does. It counts from his first paid month on.',
      created_at: at(-8, 9, 5),
    },
  ])
  // Four draws per click, in the order path, source, day, hour. They spread the clicks over 1 to
  // 85 days ago, between 8:00 and 19:00.
  const roll = dice(3)
  await insert(
    connection,
    'referral_clicks',
    Array.from({ length: 164 }, () => ({
      code: CODE,
      path: roll() < 0.7 ? '/app/' : '/pricing',
      source: roll() < 0.6 ? 'app' : 'site',
      created_at: at(-1 - Math.floor(roll() * 85), 8 + Math.floor(roll() * 12)),
    })),
  )
  await insert(connection, 'affiliate_applications', [
    {
      full_name: 'Gwen Ostrander',
      email: 'gwen.ostrander@example.com',
      email_confirmed: true,
      city: 'Edmonton',
      state_region: 'Alberta',
      country: 'Canada',
      region: 'Northern Alberta',
      background: 'Twelve years in wholesale for electricians.',
      invited_by_code: CODE,
      created_at: at(-3, 12),
    },
  ])
}

/**
 * The agent keeps the books of two clients, the firm and `electric`. The helper is added as staff
 * before being given the same two, since those rows refer to the staff id.
 */
async function agents(connection: Connection): Promise<void> {
  await insert(connection, 'agency_accounts', [
    {
      user_id: idOf('agent'),
      firm_name: 'Calder Bookkeeping',
      kyc_status: 'verified',
      brand_name: 'Calder Bookkeeping',
      brand_color: '#3d5a80',
      dir_opt_in: true,
      dir_region: 'Calgary and area',
      dir_website: 'https://calderbookkeeping.example',
      dir_specialties: 'Trades, payroll, GST',
      dir_bio: 'Books for trades, from the first invoice to the year end.',
    },
  ])
  await insert(connection, 'agency_relationships', [
    { bookkeeper_id: idOf('agent'), client_id: firm, created_at: at(-300, 10) },
    {
      bookkeeper_id: idOf('agent'),
      client_id: idOf('electric'),
      created_at: at(-40, 10),
      onboarding_status: 'cleanup',
    },
  ])
  await insert(connection, 'agency_staff', [
    { id: idOf('helper'), agency_user_id: idOf('agent'), email: 'ben.achebe@example.com', role: 'bookkeeper' },
  ])
  await insert(connection, 'agency_staff_clients', [
    { staff_id: idOf('helper'), client_id: firm },
    { staff_id: idOf('helper'), client_id: idOf('electric') },
  ])
  await insert(connection, 'agency_applications', [
    {
      firm_name: 'Northgate Ledger',
      contact_name: 'Ollie Strand',
      email: 'ollie@northgateledger.example',
      email_confirmed: true,
      phone: '(780) 555-0154',
      city: 'Edmonton',
      state: 'Alberta',
      country: 'Canada',
      est_clients: 14,
      message: 'Mostly restaurants and trades.',
      created_at: at(-5, 16),
    },
  ])
  await insert(connection, 'vertical_change_requests', [
    {
      client_id: otherFirm,
      from_pack: 'landscaping',
      to_pack: 'gc',
      requester_id: otherFirm,
      note: 'We build more patios than we mow.',
      created_at: at(-2, 17),
    },
  ])
}
