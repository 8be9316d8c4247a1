import { readDate, today10 } from '../core/format'

export interface Certificate {
  type?: string | null
  is_verified?: boolean | null
  expiry_date?: string | null
}

export interface CertificateGap {
  type: string
  reason: 'missing' | 'expired'
  expiry: Date | null
}

/** Which certificates a worker lacks for a job; none means cleared to work. One is valid through its last day. */
export function certGap(
  required: (string | null | undefined)[] | null | undefined,
  certificates: Certificate[] | null | undefined,
  today: Date = new Date(),
): CertificateGap[] {
  const day = today10(today)
  return (required ?? []).filter(Boolean).flatMap((type): CertificateGap[] => {
    const held = (certificates ?? []).filter((one) => one.type === type && one.is_verified !== false)
    if (held.length === 0) return [{ type: type!, reason: 'missing', expiry: null }]
    const last = held.map((one) => one.expiry_date?.slice(0, 10) ?? '').sort()
    if (last[0] === '' || last.at(-1)! >= day) return []
    return [{ type: type!, reason: 'expired', expiry: readDate(last.at(-1)) }]
  })
}
