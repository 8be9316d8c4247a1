const UNKNOWN = [/'(\w+)' column/, /column "?(\w+)"?(?: of relation "\w+")? does not exist/i]

/** The column that a write failed for because the database lacks it, as either side of the backend says it. */
export function missingColumn(message: string): string | undefined {
  for (const form of UNKNOWN) {
    const name = form.exec(message)?.[1]
    if (name) return name
  }
}

/** Whether a call failed only because the database is older than the page. */
export function lacksProcedure({ message }: { message: string }): boolean {
  return /function|schema cache|does not exist/i.test(message)
}

/** Whether a write failed only because the database is older than the page. */
export function lacksColumn(error: { message?: string } | null): boolean {
  return /column|schema cache|does not exist/i.test(error?.message ?? '')
}
