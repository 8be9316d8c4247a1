import type { Connection } from '../database'
import { insert, table } from './insert'
import { at, cents, dice, firm, firstOfMonth, idOf, otherFirm } from './world'

/** Businesses that others brought to the platform; nobody signs in to them here. */
const BROUGHT = table(`
  key      | business                 | owner          | city       | pack     | months | by
  electric | Chinook Spark Electric   | Ana Ferreira   | Calgary    | trade    | 7      | affiliate
  cleaning | Prairie Sky Cleaning     | Joy Bautista   | Lethbridge | cleaning | 4      | affiliate
  roofing  | Ridgeline Roofing        | Trent Oakley   | Airdrie    | trade    | 2      | affiliate
  framing  | Foothills Framing        | Karl Brandvold | Cochrane   | gc       | 3      | firm
`)

const CODE = 'RHYSD'

export async function partners(connection: Connection): Promise<void> {
  await insert(connection, 'private.profiles', [
    ...BROUGHT.map(({ key, business, owner, months }) => ({
      id: idOf(key!),
      role: 'client',
      full_name: owner,
      business,
      email: `${key}@${business!.toLowerCase().replace(/\W/g, '')}.example`,
      review_status: key === 'roofing' ? 'pending' : 'approved',
      created_at: `${firstOfMonth(-Number(months))}T18:00Z`,
    })),
    { id: idOf('recruit'), role: 'affiliate', full_name: 'Tessa Brandt', email: 'tessa.brandt@example.com' },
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
      referred_by_code: by === 'firm' ? 'BOWELBOW' : CODE,
    })),
  )
  await affiliates(connection)
  await agents(connection)
  await insert(
    connection,
    'client_referrals',
    BROUGHT.filter(({ by }) => by === 'firm').map(({ key, months }) => ({
      referrer_client_id: firm,
      referred_client_id: idOf(key!),
      code: 'BOWELBOW',
      created_at: `${firstOfMonth(-Number(months))}T18:00Z`,
      credited_at: firstOfMonth(1 - Number(months)),
    })),
  )
}

async function affiliates(connection: Connection): Promise<void> {
  const verified = { agreement_version: 'v1', agreement_accepted_at: at(-260, 14), kyc_status: 'verified' }
  await insert(connection, 'affiliate_profiles', [
    {
      ...verified,
      user_id: idOf('affiliate'),
      code: CODE,
      email: 'affiliate@demo.test',
      joined_at: at(-260, 13),
      kyc_legal_name: 'Rhys Owen Delaney',
      kyc_country: 'Canada',
      payout_method: 'e_transfer',
      payout_email: 'rhys.delaney@example.com',
    },
  ])
  await insert(connection, 'affiliate_profiles', [
    {
      user_id: idOf('recruit'),
      code: 'TESSAB',
      email: 'tessa.brandt@example.com',
      sponsor_id: idOf('affiliate'),
      joined_at: at(-48, 10),
    },
  ])
  const brought = BROUGHT.filter(({ by }) => by === 'affiliate')
  await insert(
    connection,
    'affiliate_referrals',
    brought.map(({ key, months }) => ({
      affiliate_id: idOf('affiliate'),
      subject_type: 'client',
      subject_id: idOf(key!),
      code: CODE,
      source: 'app-signin',
      created_at: `${firstOfMonth(-Number(months))}T18:00Z`,
    })),
  )
  // A tenth of the subscriptions, a fifth once three businesses pay.
  const months = [-4, -3, -2, -1]
  const earned = months.flatMap((month) => {
    const paying = brought.filter(({ months }) => -Number(months) <= month)
    return paying.map(({ key }) => ({
      affiliate_id: idOf('affiliate'),
      period: firstOfMonth(month),
      source: 'L1',
      subject_type: 'client',
      subject_id: idOf(key!),
      amount: cents(79 * (paying.length > 2 ? 0.2 : 0.1)),
      payout_id: month < -2 ? idOf('payout') : undefined,
      created_at: firstOfMonth(month + 1),
    }))
  })
  await insert(connection, 'affiliate_payouts', [
    {
      id: idOf('payout'),
      affiliate_id: idOf('affiliate'),
      amount: cents(earned.filter(({ payout_id }) => payout_id).reduce((sum, { amount }) => sum + amount, 0)),
      method: 'e_transfer',
      reference: 'CA7HQ2LM',
      recorded_by: idOf('boss'),
      created_at: firstOfMonth(-1),
    },
  ])
  await insert(connection, 'affiliate_commissions', earned)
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
  const roll = dice(3)
  await insert(
    connection,
    'referral_clicks',
    Array.from({ length: 24 }, () => ({
      code: CODE,
      path: roll() < 0.7 ? '/app/' : '/pricing',
      source: roll() < 0.6 ? 'app' : 'site',
      created_at: at(-1 - Math.floor(roll() * 28), 8 + Math.floor(roll() * 12)),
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
