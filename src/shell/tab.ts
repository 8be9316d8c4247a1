/** What this tab remembers until it is closed. */
export const tab = {
  recall(key: string): string | null {
    try {
      return sessionStorage.getItem(key)
    } catch {
      return null
    }
  },
  keep(key: string, value: string): void {
    try {
      sessionStorage.setItem(key, value)
    } catch {
      // Then it is gone with the page.
    }
  },
  forget(key: string): void {
    try {
      sessionStorage.removeItem(key)
    } catch {
      // Nothing was kept either.
    }
  },
}
