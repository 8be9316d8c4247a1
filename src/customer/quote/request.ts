import { withWishedTime } from '../wishes'

/** What somebody typed into the request form. */
export interface Wishes {
  customer_name: string
  phone: string
  email: string
  address: string
  service: string
  details: string
  date: string
  time: string
}

export interface QuoteRequest {
  customer_name: string
  email: string
  phone: string
  address: string
  service: string
  message: string
  homeowner_code?: string
}

/** The request as the office gets it. `referrer` is the code of the homeowner who sent the customer, as the link gave it. */
export function requestOf(typed: Wishes, referrer: string | null): QuoteRequest {
  const { customer_name, email, phone, address, service, details, date, time } = typed
  const homeowner_code = (referrer ?? '')
    .toUpperCase()
    .replace(/[^A-Z0-9]/g, '')
    .slice(0, 30)
  return {
    customer_name: customer_name.trim(),
    email: email.trim(),
    phone: phone.trim(),
    address: address.trim(),
    service: service.trim(),
    message: withWishedTime(details, { date, time }),
    ...(homeowner_code && { homeowner_code }),
  }
}
