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

/** The code of the homeowner who sent the customer, of what the link gave. */
export const codeOf = (given: string | null) =>
  (given ?? '')
    .toUpperCase()
    .replace(/[^A-Z0-9]/g, '')
    .slice(0, 30)

/** The request as the office gets it. */
export function requestOf(typed: Wishes, referrer: string | null): QuoteRequest {
  const { customer_name, email, phone, address, service, details, date, time } = typed
  const homeowner_code = codeOf(referrer)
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
