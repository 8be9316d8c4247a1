import { ccyForCountry } from '../../business/locale/countries'

export interface NewBusiness {
  business_name?: string
  country?: string
  province?: string
  address?: string
  city?: string
  postal_code?: string
}

/** The first settings of a business: only what was given, and the currency of its country. */
export function firstSettings(owner: string, business: NewBusiness, now = new Date()) {
  const given = Object.fromEntries(Object.entries(business).filter(([, value]) => value))
  const currency = business.country && { currency: ccyForCountry(business.country) }
  return { client_id: owner, updated_at: now.toISOString(), ...given, ...currency }
}

/** What a person told at sign-up, as the sign-in server keeps it with the account. */
export function businessOf(details: Record<string, unknown>): NewBusiness {
  const text = (value: unknown) => (typeof value === 'string' ? value.trim() : '')
  return {
    business_name: text(details.business),
    country: text(details.country) || 'Canada',
    province: text(details.province),
  }
}
