import { symbolFor } from './currency-sign'

export interface Currency {
  /** What stands before an amount; letters end in a blank. */
  s: string
  name: string
}

export interface Country {
  country: string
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

export const CCY: Record<string, Currency> = Object.fromEntries(
  Object.entries(CURRENCIES).map(([code, name]) => [code, { s: symbolFor(code), name }]),
)

/** The countries as the lists show them. "Eurozone (EUR)" is for businesses that only want the euro. */
export const LOCALE_GROUPS: { region: string; countries: Country[] }[] = [
  {
    region: 'North America',
    countries: [
      { country: 'United States', ccy: 'USD' },
      { country: 'Canada', ccy: 'CAD' },
      { country: 'Mexico', ccy: 'MXN' },
    ],
  },
  {
    region: 'Central & South America',
    countries: [
      { country: 'Brazil', ccy: 'BRL' },
      { country: 'Argentina', ccy: 'ARS' },
      { country: 'Chile', ccy: 'CLP' },
      { country: 'Colombia', ccy: 'COP' },
      { country: 'Peru', ccy: 'PEN' },
      { country: 'Uruguay', ccy: 'UYU' },
      { country: 'Bolivia', ccy: 'BOB' },
      { country: 'Paraguay', ccy: 'PYG' },
      { country: 'Venezuela', ccy: 'VES' },
      { country: 'Ecuador', ccy: 'USD' },
      { country: 'Panama', ccy: 'USD' },
      { country: 'Costa Rica', ccy: 'CRC' },
      { country: 'Guatemala', ccy: 'GTQ' },
      { country: 'Dominican Republic', ccy: 'DOP' },
      { country: 'Jamaica', ccy: 'JMD' },
      { country: 'Trinidad & Tobago', ccy: 'TTD' },
    ],
  },
  {
    region: 'Europe',
    countries: [
      { country: 'Eurozone (EUR)', ccy: 'EUR' },
      { country: 'United Kingdom', ccy: 'GBP' },
      { country: 'Ireland', ccy: 'EUR' },
      { country: 'Germany', ccy: 'EUR' },
      { country: 'France', ccy: 'EUR' },
      { country: 'Spain', ccy: 'EUR' },
      { country: 'Italy', ccy: 'EUR' },
      { country: 'Portugal', ccy: 'EUR' },
      { country: 'Netherlands', ccy: 'EUR' },
      { country: 'Belgium', ccy: 'EUR' },
      { country: 'Austria', ccy: 'EUR' },
      { country: 'Greece', ccy: 'EUR' },
      { country: 'Finland', ccy: 'EUR' },
      { country: 'Switzerland', ccy: 'CHF' },
      { country: 'Sweden', ccy: 'SEK' },
      { country: 'Norway', ccy: 'NOK' },
      { country: 'Denmark', ccy: 'DKK' },
      { country: 'Iceland', ccy: 'ISK' },
      { country: 'Poland', ccy: 'PLN' },
      { country: 'Czechia', ccy: 'CZK' },
      { country: 'Hungary', ccy: 'HUF' },
      { country: 'Romania', ccy: 'RON' },
      { country: 'Bulgaria', ccy: 'BGN' },
      { country: 'Serbia', ccy: 'RSD' },
      { country: 'Ukraine', ccy: 'UAH' },
      { country: 'Turkey', ccy: 'TRY' },
      { country: 'Russia', ccy: 'RUB' },
    ],
  },
  {
    region: 'Africa',
    countries: [
      { country: 'Nigeria', ccy: 'NGN' },
      { country: 'South Africa', ccy: 'ZAR' },
      { country: 'Kenya', ccy: 'KES' },
      { country: 'Ghana', ccy: 'GHS' },
      { country: 'Egypt', ccy: 'EGP' },
      { country: 'Morocco', ccy: 'MAD' },
      { country: 'Tanzania', ccy: 'TZS' },
      { country: 'Uganda', ccy: 'UGX' },
      { country: 'Ethiopia', ccy: 'ETB' },
      { country: 'Rwanda', ccy: 'RWF' },
      { country: 'Ivory Coast', ccy: 'XOF' },
      { country: 'Senegal', ccy: 'XOF' },
      { country: 'Cameroon', ccy: 'XAF' },
    ],
  },
  {
    region: 'Middle East',
    countries: [
      { country: 'United Arab Emirates', ccy: 'AED' },
      { country: 'Saudi Arabia', ccy: 'SAR' },
      { country: 'Qatar', ccy: 'QAR' },
      { country: 'Kuwait', ccy: 'KWD' },
      { country: 'Israel', ccy: 'ILS' },
    ],
  },
  {
    region: 'Asia',
    countries: [
      { country: 'India', ccy: 'INR' },
      { country: 'Pakistan', ccy: 'PKR' },
      { country: 'Bangladesh', ccy: 'BDT' },
      { country: 'China', ccy: 'CNY' },
      { country: 'Japan', ccy: 'JPY' },
      { country: 'South Korea', ccy: 'KRW' },
      { country: 'Singapore', ccy: 'SGD' },
      { country: 'Hong Kong', ccy: 'HKD' },
      { country: 'Malaysia', ccy: 'MYR' },
      { country: 'Indonesia', ccy: 'IDR' },
      { country: 'Thailand', ccy: 'THB' },
      { country: 'Philippines', ccy: 'PHP' },
      { country: 'Vietnam', ccy: 'VND' },
    ],
  },
  {
    region: 'Oceania',
    countries: [
      { country: 'Australia', ccy: 'AUD' },
      { country: 'New Zealand', ccy: 'NZD' },
    ],
  },
]

export const COUNTRIES: Country[] = LOCALE_GROUPS.flatMap((group) => group.countries)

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

export const OTHER_DED = ['Income tax', 'Social insurance / pension', 'Other']
