import { daysBetween } from '../../business/visits/dates'
import { dateFormat, readDate } from '../../core/format'
import type { Database } from '../../core/tables'

type Request = Partial<Database['public']['Tables']['quote_requests']['Row']> & { id: string }

/** What a customer asked for, with the day that would suit. */
export interface Booking {
  id: string
  name: string
  service: string
  detail: string
  date: string | null
  /** The time of day, as "Morning". */
  win: string | null
  email: string
  phone: string
  address: string
  status: string
  created_at?: string
}

const PREFERENCE = '📅 Preferred:'

/** The quote form writes the preferred day and time into the first line of the message. */
export function parseBooking(request: Request): Booking {
  const { id, customer_name, service, email, phone, address, status, created_at, message } = request
  return {
    id,
    name: customer_name || '—',
    service: service || '—',
    ...wishesIn(message ?? ''),
    email: email || '',
    phone: phone || '',
    address: address || '',
    status: status || 'new',
    created_at,
  }
}

function wishesIn(message: string): Pick<Booking, 'detail' | 'date' | 'win'> {
  if (!message.startsWith(PREFERENCE)) return { detail: message, date: null, win: null }
  const [first = '', ...rest] = message.split('\n')
  const parts = first
    .slice(PREFERENCE.length)
    .split('·')
    .map((part) => part.trim())
  const isDate = (part: string) => /^\d{4}-\d\d-\d\d$/.test(part)
  return {
    detail: rest.join('\n').trim(),
    date: parts.findLast(isDate) ?? null,
    win: parts.findLast((part) => part && !isDate(part)) ?? null,
  }
}

const weekdays = dateFormat({ weekday: 'long' })
const days = dateFormat({ month: 'short', day: 'numeric' })
const NEAR = new Map([
  [-1, 'Yesterday'],
  [0, 'Today'],
  [1, 'Tomorrow'],
])

/** A day as people speak of it: "Tomorrow · Thursday Dec 24". */
export function dayLabel(date: string, today: string): string {
  const day = readDate(date)
  if (!day) return date
  const near = NEAR.get(daysBetween(today, date))
  const [weekday, short] = [weekdays.format(day), days.format(day)]
  return near ? `${near} · ${weekday} ${short}` : `${weekday} · ${short}`
}
