export interface Failure {
  message: string
  code?: string
}

/** The column that a write failed for because the database lacks it, as either side of the backend says it. */
export function missingColumn({ code, message }: Failure): string | undefined {
  // A value that the column refuses (class 23) must not be left out in silence.
  if (code?.startsWith('23')) return
  return (/'(\w+)' column/i.exec(message) ?? /column "?(\w+)/i.exec(message))?.[1]
}
