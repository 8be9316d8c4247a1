/** How long ago something was, as short as a pill is. */
export function ago(instant: string | null, now: number): string {
  if (!instant) return 'never'
  const minutes = Math.round((now - Date.parse(instant)) / 60_000)
  const hours = Math.round(minutes / 60)
  if (minutes < 1) return 'just now'
  if (minutes < 60) return `${minutes} min ago`
  return hours < 48 ? `${hours} h ago` : `${Math.round(hours / 24)} d ago`
}
