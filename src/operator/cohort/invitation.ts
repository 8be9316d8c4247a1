import type { Target } from './stages'

interface Sender {
  name: string
  /** The public website. */
  site: string
  /** The owner's own referral code, so that it is known who brought them. */
  code: string
}

/** A text message to a contractor, in the owner's own words. */
export function invitationFor({ name, trade }: Pick<Target, 'name' | 'trade'>, sender: Sender): string {
  const kind = trade?.trim().toLowerCase()
  const same = kind && !kind.includes('plumb') ? ` — it works the same for ${kind}` : ''
  const link = `${sender.site}/start${sender.code && `?ref=${encodeURIComponent(sender.code)}`}`
  return `Hi ${name.trim().split(/\s+/)[0] || 'there'}, it's ${sender.name}. This is the app I run my plumbing business on${same}: crews clock in on site, invoices go out with tax right, books stay clean. Two taps to try it: ${link} — free to start. Call me if anything's unclear.`
}
