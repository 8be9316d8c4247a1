/*
 * Holds the fixed lists from which the rest of the folder learns what countries, currencies and
 * pay deductions there are. A country's name leads to its entry in `COUNTRIES`, whose `ccy` is the
 * key into `CCY` for the sign and the name of the currency. Signs are kept in `currency-sign` and
 * joined to the names here. `CCY` and `COUNTRIES` are derived once, as the module loads, so the
 * tables that they are made from must stand above them.
 */
import { symbolFor } from './currency-sign'

/**
 * A currency as `ccyMeta` answers it. For a code that isn't in `CCY` it makes one up from "$" and
 * the code itself, so those who show it needn't handle a missing entry.
 */
export interface Currency {
  /** What stands before an amount; letters end in a blank. */
  s: string
  /**
   * Comes from `CURRENCIES`, in English and without the sign. It is for reading only; lookups go
   * by the code.
   */
  name: string
}

/**
 * One entry of the lists. `UNLISTED` takes only the name and the code from this type, so its
 * countries have no currency here: Croatia is known as HR, but `ccyForCountry` answers USD for it
 * unless the business names a currency of its own.
 */
export interface Country {
  /**
   * The name is also the key: `isListed`, `countryCode` and `ccyForCountry` compare it letter by
   * letter, and it is the value of the option in a select. `normalizeCountry` brings " canada " to
   * this spelling first. Whoever renames an entry must rename its key in `DED` too, or its
   * deductions fall back to the general ones.
   */
  country: string
  /** By ISO 3166; none where the entry is no single country. */
  code?: string
  /**
   * A key of `CCY`. The type is a plain string, so a mistyped code compiles; the test that
   * compares the currencies of all countries with the keys of `CCY` catches it. Countries may
   * share one, as Ecuador and Panama do with USD.
   */
  ccy: string
}

/** What the currencies are called, by their codes. */
const CURRENCIES: Record<string, string> = {
  USD: 'US Dollar',
  CAD: 'Canadian Dollar',
  AUD: 'Australian Dollar',
  NZD: 'NZ Dollar',
  EUR: 'Euro',
  GBP: 'Pound',
  CHF: 'Swiss Franc',
  NGN: 'Naira',
  ZAR: 'Rand',
  KES: 'Kenyan Shilling',
  GHS: 'Cedi',
  EGP: 'Egyptian Pound',
  MAD: 'Dirham',
  TZS: 'Tanzanian Shilling',
  UGX: 'Ugandan Shilling',
  XOF: 'West African CFA',
  XAF: 'Central African CFA',
  ETB: 'Birr',
  RWF: 'Rwandan Franc',
  MXN: 'Mexican Peso',
  BRL: 'Real',
  ARS: 'Argentine Peso',
  CLP: 'Chilean Peso',
  COP: 'Colombian Peso',
  PEN: 'Sol',
  UYU: 'Uruguay Peso',
  BOB: 'Boliviano',
  PYG: 'Guarani',
  VES: 'Bolivar',
  DOP: 'Dominican Peso',
  GTQ: 'Quetzal',
  CRC: 'Colon',
  JMD: 'Jamaican Dollar',
  TTD: 'Trinidad Dollar',
  SEK: 'Swedish Krona',
  NOK: 'Norwegian Krone',
  DKK: 'Danish Krone',
  PLN: 'Zloty',
  CZK: 'Koruna',
  HUF: 'Forint',
  RON: 'Leu',
  BGN: 'Lev',
  ISK: 'Iceland Krona',
  TRY: 'Lira',
  RSD: 'Serbian Dinar',
  UAH: 'Hryvnia',
  RUB: 'Ruble',
  AED: 'UAE Dirham',
  SAR: 'Riyal',
  QAR: 'Qatari Riyal',
  KWD: 'Kuwaiti Dinar',
  ILS: 'Shekel',
  INR: 'Rupee',
  PKR: 'Pakistani Rupee',
  BDT: 'Taka',
  CNY: 'Yuan',
  JPY: 'Yen',
  KRW: 'Won',
  SGD: 'Singapore Dollar',
  HKD: 'HK Dollar',
  MYR: 'Ringgit',
  IDR: 'Rupiah',
  THB: 'Baht',
  PHP: 'Philippine Peso',
  VND: 'Dong',
}

/**
 * Joins each name with its sign: SEK becomes { s: 'kr ', name: 'Swedish Krona' }, with the blank
 * kept. A new currency needs a line in `SIGNS` as well, since `symbolFor` answers "$" for a code
 * that it doesn't know and nothing fails. The signs are read while this module loads, so
 * `currency-sign` must not come to import this one.
 */
export const CCY: Record<string, Currency> = Object.fromEntries(
  Object.entries(CURRENCIES).map(([code, name]) => [code, { s: symbolFor(code), name }]),
)

/** The countries as the lists show them. "Eurozone (EUR)" is for businesses that only want the euro. */
export const LOCALE_GROUPS: { region: string; countries: Country[] }[] = [
  {
    region: 'North America',
    countries: [
      { country: 'United States', code: 'US', ccy: 'USD' },
      { country: 'Canada', code: 'CA', ccy: 'CAD' },
      { country: 'Mexico', code: 'MX', ccy: 'MXN' },
    ],
  },
  {
    region: 'Central & South America',
    countries: [
      { country: 'Brazil', code: 'BR', ccy: 'BRL' },
      { country: 'Argentina', code: 'AR', ccy: 'ARS' },
      { country: 'Chile', code: 'CL', ccy: 'CLP' },
      { country: 'Colombia', code: 'CO', ccy: 'COP' },
      { country: 'Peru', code: 'PE', ccy: 'PEN' },
      { country: 'Uruguay', code: 'UY', ccy: 'UYU' },
      { country: 'Bolivia', code: 'BO', ccy: 'BOB' },
      { country: 'Paraguay', code: 'PY', ccy: 'PYG' },
      { country: 'Venezuela', code: 'VE', ccy: 'VES' },
      { country: 'Ecuador', code: 'EC', ccy: 'USD' },
      { country: 'Panama', code: 'PA', ccy: 'USD' },
      { country: 'Costa Rica', code: 'CR', ccy: 'CRC' },
      { country: 'Guatemala', code: 'GT', ccy: 'GTQ' },
      { country: 'Dominican Republic', code: 'DO', ccy: 'DOP' },
      { country: 'Jamaica', code: 'JM', ccy: 'JMD' },
      { country: 'Trinidad & Tobago', code: 'TT', ccy: 'TTD' },
    ],
  },
  {
    region: 'Europe',
    countries: [
      { country: 'Eurozone (EUR)', ccy: 'EUR' },
      { country: 'United Kingdom', code: 'GB', ccy: 'GBP' },
      { country: 'Ireland', code: 'IE', ccy: 'EUR' },
      { country: 'Germany', code: 'DE', ccy: 'EUR' },
      { country: 'France', code: 'FR', ccy: 'EUR' },
      { country: 'Spain', code: 'ES', ccy: 'EUR' },
      { country: 'Italy', code: 'IT', ccy: 'EUR' },
      { country: 'Portugal', code: 'PT', ccy: 'EUR' },
      { country: 'Netherlands', code: 'NL', ccy: 'EUR' },
      { country: 'Belgium', code: 'BE', ccy: 'EUR' },
      { country: 'Austria', code: 'AT', ccy: 'EUR' },
      { country: 'Greece', code: 'GR', ccy: 'EUR' },
      { country: 'Finland', code: 'FI', ccy: 'EUR' },
      { country: 'Switzerland', code: 'CH', ccy: 'CHF' },
      { country: 'Sweden', code: 'SE', ccy: 'SEK' },
      { country: 'Norway', code: 'NO', ccy: 'NOK' },
      { country: 'Denmark', code: 'DK', ccy: 'DKK' },
      { country: 'Iceland', code: 'IS', ccy: 'ISK' },
      { country: 'Poland', code: 'PL', ccy: 'PLN' },
      { country: 'Czechia', code: 'CZ', ccy: 'CZK' },
      { country: 'Hungary', code: 'HU', ccy: 'HUF' },
      { country: 'Romania', code: 'RO', ccy: 'RON' },
      { country: 'Bulgaria', code: 'BG', ccy: 'BGN' },
      { country: 'Serbia', code: 'RS', ccy: 'RSD' },
      { country: 'Ukraine', code: 'UA', ccy: 'UAH' },
      { country: 'Turkey', code: 'TR', ccy: 'TRY' },
      { country: 'Russia', code: 'RU', ccy: 'RUB' },
    ],
  },
  {
    region: 'Africa',
    countries: [
      { country: 'Nigeria', code: 'NG', ccy: 'NGN' },
      { country: 'South Africa', code: 'ZA', ccy: 'ZAR' },
      { country: 'Kenya', code: 'KE', ccy: 'KES' },
      { country: 'Ghana', code: 'GH', ccy: 'GHS' },
      { country: 'Egypt', code: 'EG', ccy: 'EGP' },
      { country: 'Morocco', code: 'MA', ccy: 'MAD' },
      { country: 'Tanzania', code: 'TZ', ccy: 'TZS' },
      { country: 'Uganda', code: 'UG', ccy: 'UGX' },
      { country: 'Ethiopia', code: 'ET', ccy: 'ETB' },
      { country: 'Rwanda', code: 'RW', ccy: 'RWF' },
      { country: 'Ivory Coast', code: 'CI', ccy: 'XOF' },
      { country: 'Senegal', code: 'SN', ccy: 'XOF' },
      { country: 'Cameroon', code: 'CM', ccy: 'XAF' },
    ],
  },
  {
    region: 'Middle East',
    countries: [
      { country: 'United Arab Emirates', code: 'AE', ccy: 'AED' },
      { country: 'Saudi Arabia', code: 'SA', ccy: 'SAR' },
      { country: 'Qatar', code: 'QA', ccy: 'QAR' },
      { country: 'Kuwait', code: 'KW', ccy: 'KWD' },
      { country: 'Israel', code: 'IL', ccy: 'ILS' },
    ],
  },
  {
    region: 'Asia',
    countries: [
      { country: 'India', code: 'IN', ccy: 'INR' },
      { country: 'Pakistan', code: 'PK', ccy: 'PKR' },
      { country: 'Bangladesh', code: 'BD', ccy: 'BDT' },
      { country: 'China', code: 'CN', ccy: 'CNY' },
      { country: 'Japan', code: 'JP', ccy: 'JPY' },
      { country: 'South Korea', code: 'KR', ccy: 'KRW' },
      { country: 'Singapore', code: 'SG', ccy: 'SGD' },
      { country: 'Hong Kong', code: 'HK', ccy: 'HKD' },
      { country: 'Malaysia', code: 'MY', ccy: 'MYR' },
      { country: 'Indonesia', code: 'ID', ccy: 'IDR' },
      { country: 'Thailand', code: 'TH', ccy: 'THB' },
      { country: 'Philippines', code: 'PH', ccy: 'PHP' },
      { country: 'Vietnam', code: 'VN', ccy: 'VND' },
    ],
  },
  {
    region: 'Oceania',
    countries: [
      { country: 'Australia', code: 'AU', ccy: 'AUD' },
      { country: 'New Zealand', code: 'NZ', ccy: 'NZD' },
    ],
  },
]

/**
 * The same entries without their regions, in the order of the groups; they are shared, not copied.
 * The eurozone entry is among them, so not every one has a code. Countries of `UNLISTED` are left
 * out, which is why `isListed` is false for them and `hasOneTax` too.
 */
export const COUNTRIES: Country[] = LOCALE_GROUPS.flatMap((group) => group.countries)

/** Where businesses of "Eurozone (EUR)" and "Other" may be besides: the lists leave these out, and cards can be taken there. */
export const UNLISTED: Pick<Country, 'country' | 'code'>[] = [
  { country: 'Croatia', code: 'HR' },
  { country: 'Cyprus', code: 'CY' },
  { country: 'Estonia', code: 'EE' },
  { country: 'Gibraltar', code: 'GI' },
  { country: 'Latvia', code: 'LV' },
  { country: 'Liechtenstein', code: 'LI' },
  { country: 'Lithuania', code: 'LT' },
  { country: 'Luxembourg', code: 'LU' },
  { country: 'Malta', code: 'MT' },
  { country: 'Slovakia', code: 'SK' },
  { country: 'Slovenia', code: 'SI' },
]

/** What is usually taken off pay. Only labels: the office enters the amounts. */
export const DED: Record<string, string[]> = {
  Canada: ['Income tax', 'CPP', 'EI'],
  'United States': ['Federal tax', 'State tax', 'Social Security', 'Medicare'],
  'United Kingdom': ['Income tax (PAYE)', 'National Insurance', 'Pension'],
  Nigeria: ['PAYE', 'Pension', 'NHF', 'NSITF'],
  Australia: ['PAYG tax', 'Superannuation'],
  'South Africa': ['PAYE', 'UIF', 'SDL'],
  Ireland: ['Income tax (PAYE)', 'PRSI', 'USC'],
  India: ['Income tax (TDS)', 'Provident Fund', 'ESI', 'Professional tax'],
  Kenya: ['PAYE', 'NSSF', 'NHIF'],
  Ghana: ['PAYE', 'SSNIT'],
  Germany: ['Income tax', 'Social insurance', 'Pension', 'Health'],
  France: ['Income tax', 'Social security', 'Pension'],
}

/**
 * What `dedPresets` answers when no country is given or `DED` has no key of exactly that spelling:
 * "Sweden" gets these, and so does "canada" with a small letter. Every such call hands out this
 * very array, so a caller that wants to add or remove labels must copy it first.
 */
export const OTHER_DED = ['Income tax', 'Social insurance / pension', 'Other']
