/*
 * Turns a text table into finished customer rows once, when the module loads, and shares those
 * same objects with the rest of the seed. customers() writes them to the database, customerNamed()
 * lets other modules such as the estimates borrow an id, name or email, and pinOf() works out a
 * map position. Since a lookup reads memory and not the database, it works before the insert has
 * run and agrees with what is stored. The insert itself still has to come before the areas whose
 * rows point at a customer.
 */
import type { Connection } from '../database'
import { insert, table } from './insert'
import { tokenOf } from './settings'
import { at, dice, firm, idOf } from './world'

/** Whom the firm works for. `days` counts since when; `texts` says who agreed to text messages. */
const CUSTOMERS = table(`
  name                           | contact          | address                     | postal_code | city     | days | texts | source
  Dana Whitford                  |                  | 2139 7 Avenue NW            | T2N 0Z9     |          | 410  | yes   | Referral
  Elaine Pruitt                  |                  | 1416 Child Avenue NE        | T2E 5E2     |          | 890  |       | Repeat customer
  Tomasz Wolak                   |                  | 6308 Bowness Road NW        | T3B 0E3     |          | 160  | yes   | Google
  Harpreet Gill                  |                  | 112 Saddlecrest Gardens NE  | T3J 5C2     |          | 75   | yes   | Website
  Marguerite Blais               |                  | 3812 2 Street SW            | T2S 1T8     |          | 1240 |       | Repeat customer
  Owen Tallow                    |                  | 918 Crescent Road NW        | T2M 4A8     |          | 320  | yes   | Referral
  Linh Dao                       |                  | 67 Evansridge Crescent NW   | T3P 0E7     |          | 48   | yes   | Google
  Russell Peake                  |                  | 10312 Elbow Drive SW        | T2W 1E5     |          | 705  |       | Referral
  Farida Rahimi                  |                  | 235 Tuscany Springs Way NW  | T3L 2V6     |          | 130  | yes   | Website
  Colin Abernethy                |                  | 3420 6 Street SW            | T2S 2M7     |          | 560  |       | Referral
  Yvonne Leclerc                 |                  | 1129 Colborne Crescent SW   | T2T 0R2     |          | 980  | yes   | Repeat customer
  Jamal Prescott                 |                  | 74 Mahogany Terrace SE      | T3M 0T4     |          | 22   | yes   | Google
  Birgit Hansen                  |                  | 2807 Morley Trail NW        | T2M 4H1     |          | 640  |       | Walk-in
  Doug Kowalchuk                 |                  | 124 Sundown Way SE          | T2X 3B4     |          | 215  | yes   | Referral
  Aisha Mensah                   |                  | 3304 Parkdale Boulevard NW  | T2N 3T5     |          | 95   | yes   | Social media
  Peter Van Dyk                  |                  | 5016 21 Street SW           | T2T 5B8     |          | 455  |       | Referral
  Celeste Moreau                 |                  | 715 Edmonton Trail NE       | T2E 3J4     |          | 33   | yes   | Website
  Warren Littlechild             |                  | 2011 Vista Crescent NE      | T2E 6K3     |          | 370  |       | Referral
  Nadia Petrenko                 |                  | 88 Cranarch Road SE         | T3M 0S4     |          | 142  | yes   | Google
  Ian McCrae                     |                  | 1640 Broadview Road NW      | T2N 3J1     |          | 815  |       | Repeat customer
  Simone Okoro                   |                  | 411 Scarboro Avenue SW      | T3C 2H3     |          | 260  | yes   | Referral
  Gail Rasmussen                 |                  | 6203 Lacombe Way SW         | T3E 5T4     |          | 530  |       | Referral
  Viktor Halasz                  |                  | 147 Hidden Valley Drive NW  | T3A 5P2     |          | 61   | yes   | Google
  Teresa Quan                    |                  | 3718 Varsity Drive NW       | T3A 1A3     |          | 188  | yes   | Website
  Lorne Baptiste                 |                  | 2224 Mackay Road NW         | T3B 1C8     |          | 720  |       | Walk-in
  Heather Strand                 |                  | 39 Chapalina Terrace SE     | T2X 0A1     |          | 14   | yes   | Website
  Amrit Dhaliwal                 |                  | 58 Martinridge Grove NE     | T3J 3M4     |          | 300  |       | Referral
  Joanne Fitch                   |                  | 1908 Bay Shore Road SW      | T2V 3M1     |          | 1105 |       | Repeat customer
  Stefan Brenner                 |                  | 27 Sunset Point             | T4C 0A8     | Cochrane | 205  | yes   | Google
  Kay Thorburn                   |                  | 316 Big Hill Circle SE      | T4A 1R2     | Airdrie  | 90   | yes   | Referral
  Glenmore Court Condominium     | Ruth Adler       | 2520 Glenmore Trail SW      | T3E 7Y4     |          | 1320 |       | Repeat customer
  Prairie Lantern Property Mgmt  | Kevin Doyle      | 1200 Kensington Road NW     | T2N 3P5     |          | 1010 | yes   | Referral
  Beltline Lofts Condo Corp      | Amanda Reyes     | 1122 15 Avenue SW           | T2R 0S7     |          | 640  |       | Referral
  Northhill Residential          | Shauna Beaulieu  | 1907 20 Avenue NW           | T2M 1H3     |          | 880  | yes   | Website
  Riverbend Seniors' Lodge       | Paul Okimaw      | 140 Riverglen Drive SE      | T2C 3W3     |          | 1500 |       | Repeat customer
  Alder Court Offices            | Monica Stead     | 6025 11 Street SE           | T2H 2Z2     |          | 700  |       | Google
  Sunalta Housing Co-op          | Bea Lindqvist    | 1727 10 Avenue SW           | T3C 0K1     |          | 410  |       | Referral
  Macleod Trail Plaza            | George Antoniou  | 8330 Macleod Trail SE       | T2H 2V2     |          | 350  |       | Walk-in
  Stonegate Custom Homes         | Matt Kessler     | 3505 32 Street NE           | T1Y 5Y9     |          | 960  | yes   | Referral
  Two Rivers Developments        | Helen Tran       | 414 Riverfront Avenue SE    | T2G 1E7     |          | 380  |       | Referral
  Larkspur Infill Builders       | Craig Whelan     | 4804 16 Street SW           | T2T 4J3     |          | 620  | yes   | Repeat customer
  Tamarack General Contracting   | Denise Falk      | 7120 Barlow Trail SE        | T2C 4Z2     |          | 505  |       | Referral
  Copperfield Renovations        | Nick Jurgens     | 92 Copperstone Grove SE     | T2Z 0G6     |          | 240  |       | Website
  Hearthline Kitchens & Baths    | Sophie Arnaud    | 1518 14 Street SW           | T3C 1C9     |          | 775  | yes   | Referral
  Ninth Avenue Brewing           | Caleb Stone      | 1307 9 Avenue SE            | T2G 0T2     |          | 290  | yes   | Referral
  Saffron House Restaurant       | Reza Karimi      | 2114 4 Street SW            | T2S 1W9     |          | 655  | yes   | Walk-in
  Marda Loop Dental              | Dr. Ellen Sato   | 2048 33 Avenue SW           | T2T 1Z8     |          | 150  |       | Referral
  Little Otters Daycare          | Fiona Marsh      | 323 10 Street NW            | T2N 1V7     |          | 445  | yes   | Google
  Wild Rose Laundromat           | Henry Pham       | 3012 17 Avenue SE           | T2A 0P9     |          | 835  |       | Repeat customer
  St. Brendan's Parish Hall      | Maureen Daly     | 4827 Centre Street N        | T2E 2Z6     |          | 1190 |       | Repeat customer
`).map(({ days, texts, contact, ...customer }, index) => {
  // A filled contact cell is the only sign of a business, and it decides customer_type, company,
  // email, payment terms and portal token below. Adding a contact to a private customer would
  // therefore turn the row into a business with Net 30 in place of Net 15. The comparison counts
  // on table() leaving a blank cell undefined; an empty string would pass as a contact.
  const business = contact !== undefined
  // For a business the contact is split into names, for a person the customer's own name. The
  // title goes first, or "Dr." would become the first name of the dental office's contact.
  // Whatever follows the first word is the last name, so a name of three words keeps two of them
  // there, with the space; the email joins them without it.
  const [first_name, ...rest] = (contact ?? customer.name!).replace('Dr. ', '').split(' ')
  // Strips all but the letters a to z, because the result becomes a domain: "Hearthline Kitchens &
  // Baths" gives hearthlinekitchensbaths. Lower-casing has to come first, as the pattern would
  // drop capitals.
  const word = customer.name!.toLowerCase().replace(/[^a-z]+/g, '')
  // The id is made from the name, so renaming a row changes its id, and two rows of one name would
  // share it. The phone depends on the position: index 5 gives 5 % 3 = 2, hence (825) 555-0115,
  // and a row added in the middle shifts the numbers after it. A blank city means Calgary. Without
  // a yes, sms_consent_at stays undefined; with it, consent dates from the moment the customer was
  // created. The lower-casing in the email line applies to personal addresses only.
  return {
    id: idOf(`customer ${customer.name}`),
    owner: firm,
    name: customer.name!,
    address: customer.address!,
    postal_code: customer.postal_code!,
    city: customer.city ?? 'Calgary',
    source: customer.source,
    province: 'Alberta',
    country: 'Canada',
    currency: 'CAD',
    customer_type: business ? 'business' : 'individual',
    company: business ? customer.name : undefined,
    first_name,
    last_name: rest.join(' '),
    email: business ? `accounts@${word}.example` : `${first_name}.${rest.join('')}@example.com`.toLowerCase(),
    phone: `(${['403', '587', '825'][index % 3]}) 555-0${110 + index}`,
    payment_terms: business ? 'Net 30' : 'Net 15',
    sms_consent: texts === 'yes',
    sms_consent_at: texts && at(-Number(days), 10, 15),
    portal_token: business ? tokenOf(`account ${customer.name}`) : undefined,
    created_at: at(-Number(days), 10, 15),
  }
})

/**
 * Taken from the mapped rows, not from the text table, so a field added to the object above
 * appears here by itself.
 */
export type Customer = (typeof CUSTOMERS)[number]

/**
 * Matches the whole name exactly, including case, apostrophes and dots, and gives the shared row
 * itself, so callers must not change it.
 */
export function customerNamed(name: string): Customer {
  const found = CUSTOMERS.find((customer) => customer.name === name)
  // A misspelt name in another seed table stops the run here, instead of leaving a row without its
  // customer.
  if (!found) throw new Error(`The demo has no customer "${name}".`)
  return found
}

/** The middles of the postal areas; a street number lies somewhere around. */
const AREAS: Record<string, [number, number]> = {
  T1Y: [51.085, -113.958],
  T2A: [51.037, -113.985],
  T2C: [50.984, -114.008],
  T2E: [51.062, -114.046],
  T2G: [51.039, -114.029],
  T2H: [50.986, -114.064],
  T2M: [51.073, -114.094],
  T2N: [51.056, -114.105],
  T2R: [51.04, -114.084],
  T2S: [51.025, -114.071],
  T2T: [51.021, -114.106],
  T2V: [50.981, -114.109],
  T2W: [50.949, -114.09],
  T2X: [50.896, -114.053],
  T2Z: [50.917, -113.938],
  T3A: [51.103, -114.148],
  T3B: [51.086, -114.176],
  T3C: [51.044, -114.113],
  T3E: [51.006, -114.135],
  T3J: [51.122, -113.948],
  T3L: [51.123, -114.243],
  T3M: [50.893, -113.951],
  T3P: [51.172, -114.108],
  T4A: [51.284, -113.987],
  T4C: [51.189, -114.471],
}

/** About where a customer is, always the same point. */
export function pinOf({ address, postal_code }: Customer): { lat: number; lng: number } {
  // The first three characters pick the area: "T2N 0Z9" reads T2N. Every prefix used in the table
  // above needs an entry in AREAS; the exclamation mark only quiets the compiler, and a missing
  // area would throw while the pair is taken apart.
  const [lat, lng] = AREAS[postal_code.slice(0, 3)]!
  // The seed comes from the length and first character of the address alone, which keeps the pin
  // in place from run to run. Editing an address may move it. Addresses alike in both get the same
  // seed, applied around the middle of their own area.
  const roll = dice(address.length * 7919 + address.charCodeAt(0) * 104729)
  // Centres the roll on zero and scales it to thousandths of a degree, then rounds to six
  // decimals. A roll of 0.75 gives 0.25 × 0.008 = 0.002, so a middle of 51.056 becomes 51.058.
  const near = (middle: number) => Math.round((middle + (roll() - 0.5) * 0.008) * 1e6) / 1e6
  // Each call draws its own roll, latitude first, so swapping the two would hand the rolls to the
  // other axis and move the pins.
  return { lat: near(lat), lng: near(lng) }
}

/**
 * Runs after people and settings in the seeding order, and before jobs, invoices and estimates.
 */
export async function customers(connection: Connection): Promise<void> {
  await insert(connection, 'customers', CUSTOMERS)
}
