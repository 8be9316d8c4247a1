/** What the person's device remembers. A browser that refuses to store anything only forgets sooner. */
export function recall(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

/** The same for what was kept as JSON. What can't be read any more counts as forgotten. */
export function recallData(key: string): any {
  try {
    return JSON.parse(recall(key) ?? 'null')
  } catch {
    return null
  }
}

export function keep(key: string, value: string): void {
  try {
    localStorage.setItem(key, value)
  } catch {
    // Then it lasts as long as the page.
  }
}

export function forget(key: string): void {
  try {
    localStorage.removeItem(key)
  } catch {
    // Nothing was kept either.
  }
}
