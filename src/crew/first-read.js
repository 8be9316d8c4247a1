try {
  // The hours since the last pay period began, as sinceLastPeriod() in hours.ts says it.
  const now = new Date()
  const since = new Date(new Date(now.getFullYear(), now.getMonth() - 1, 1).getTime() - 2 * 86_400_000)
  window.askFirst('crew_start', { p_since: since.toISOString().slice(0, 10) })
} catch {
  // This device remembers nobody.
}
