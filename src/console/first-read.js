// Calls `askFirst` for `console_start` with this device's local date, zero-padded.
try {
  const now = new Date()
  const today = [now.getFullYear(), now.getMonth() + 1, now.getDate()].map((part) => String(part).padStart(2, '0'))
  window.askFirst('console_start', { p_today: today.join('-') })
} catch {
  // This device remembers nobody.
}
