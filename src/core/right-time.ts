let ahead = 0

/** How far the device's clock is ahead of the real time, in milliseconds; below 0 when it is behind. The crew app finds out. */
export function clockAhead(): number {
  return ahead
}

export function setClockAhead(milliseconds: number): void {
  ahead = milliseconds
}

/**
 * What time it really is, as far as the device knows: signatures, reports and records go by that. Punches carry the phone's own
 * time, and the office looks at their hours: somebody may set the clock right between the first and the last.
 */
export function rightNow(): Date {
  return new Date(Date.now() - ahead)
}
