export type Language = 'en' | 'fr'
export const CREDENTIALS = ['licence', 'insurance', 'wcb'] as const
export type Credential = (typeof CREDENTIALS)[number]

/** What the fields of the steps hold, as it was typed. */
interface Entered {
  business_name: string
  contact_name: string
  phone: string
  city: string
  trade_mode: 'single' | 'gc'
  primary_trade: string
  crew_size: string
  years_in_business: string
  licence_no: string
  insurance_no: string
  wcb_no: string
  heard_from: string
}

/** What an owner tells of their business. Trades are known by their keys, in the order in which they were chosen. */
export interface Answers extends Entered {
  service_areas: string[]
  otherTrades: Set<string>
  photos: Partial<Record<Credential, string>>
  /** Nothing as long as it wasn't asked. */
  wantsJobs?: boolean
  jobTrades: Set<string>
  jobServices: Set<string>
  jobCities: string[]
  hasReadTerms: boolean
  acceptsTerms: boolean
}

/** What the backend knows already, from before or from an earlier try. */
export type Known = Partial<Record<keyof Entered | 'country', string | null> & { service_areas: string[] | null }>

export function firstAnswers(known: Known = {}): Answers {
  const text = (name: keyof Entered) => known[name] ?? ''
  return {
    business_name: text('business_name'),
    contact_name: text('contact_name'),
    phone: text('phone'),
    city: text('city'),
    trade_mode: known.trade_mode === 'gc' ? 'gc' : 'single',
    primary_trade: text('primary_trade'),
    crew_size: text('crew_size'),
    years_in_business: text('years_in_business'),
    licence_no: text('licence_no'),
    insurance_no: text('insurance_no'),
    wcb_no: text('wcb_no'),
    heard_from: text('heard_from'),
    service_areas: [...(known.service_areas ?? [])],
    otherTrades: new Set(),
    photos: {},
    jobTrades: new Set(),
    jobServices: new Set(),
    jobCities: [],
    hasReadTerms: false,
    acceptsTerms: false,
  }
}

/** The same place, however it is written. */
const keyOf = (place: string) => place.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, '')

export function addPlace(places: string[], typed: string): void {
  const place = typed.trim().slice(0, 80)
  const key = keyOf(typed)
  if (key && !places.some((other) => keyOf(other) === key)) places.push(place)
}

/** Where homeowners' jobs are wanted, unless something else was said: wherever the business works. */
export function proposeCities({ jobCities, service_areas, city }: Answers): string[] {
  if (jobCities.length) return jobCities
  return service_areas.length ? [...service_areas] : [city.trim()].filter(Boolean)
}

/** All of it as the backend takes it. Nothing of the marketplace is told before its terms are accepted. */
export function toSave(answers: Answers, lang: Language, country?: string | null) {
  const { business_name, contact_name, phone, city, trade_mode, primary_trade, service_areas } = answers
  const { licence_no, insurance_no, wcb_no, heard_from, wantsJobs = false } = answers
  return {
    business_name,
    contact_name,
    phone,
    city,
    trade_mode,
    primary_trade,
    crew_size: answers.crew_size || null,
    years_in_business: answers.years_in_business || null,
    licence_no,
    insurance_no,
    wcb_no,
    heard_from,
    lang,
    country: country || 'Canada',
    marketplace_interest: wantsJobs,
    service_areas,
    ...(wantsJobs &&
      answers.acceptsTerms && {
        marketplace: {
          opt_in: true,
          trades: [...answers.jobTrades],
          service_ids: [...answers.jobServices],
          cities: answers.jobCities,
          accept_terms: true,
        },
      }),
  }
}
