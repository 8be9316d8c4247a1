/** What the browser remembers in one of its storages. One that refuses to store anything only forgets sooner. */
function memoryOf(storage: () => Storage) {
  return {
    recall(key: string): string | null {
      try {
        return storage().getItem(key)
      } catch {
        return null
      }
    },
    /** Answers whether there was room. Otherwise it lasts as long as the page. */
    keep(key: string, value: string): boolean {
      try {
        storage().setItem(key, value)
        return true
      } catch {
        return false
      }
    },
    forget(key: string): void {
      try {
        storage().removeItem(key)
      } catch {
        // Nothing was kept either.
      }
    },
  }
}

/** What the person's device remembers. */
export const { recall, keep, forget } = memoryOf(() => localStorage)

/** What this tab remembers until it is closed. */
export const tab = memoryOf(() => sessionStorage)

/** What the device remembers as JSON. What can't be read any more counts as forgotten. */
export function recallData(key: string): any {
  try {
    return JSON.parse(recall(key) ?? 'null')
  } catch {
    return null
  }
}
