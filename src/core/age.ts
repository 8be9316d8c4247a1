/**
 * Words the age of a stored time, at least one minute, in minutes below 60 and in rounded hours
 * from there.
 */
export function ageText(stored: number | undefined, now = Date.now()): string {
  const minutes = Math.max(1, Math.round((now - (stored ?? 0)) / 60_000))
  return minutes < 60 ? counted(minutes, 'minute') : counted(Math.round(minutes / 60), 'hour')
}

function counted(count: number, unit: string): string {
  return `${count} ${unit}${count === 1 ? '' : 's'} ago`
}
