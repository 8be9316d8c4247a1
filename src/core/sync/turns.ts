/** Longer than any request lasts: whoever holds a row's turn by then is a page that the phone has put to sleep. */
const LONGEST_TURN = 180_000

const turns = new Map<string, Promise<unknown>>()

/** One after another for each row, over all pages of the device. */
export async function inTurn<Result>(row: string, work: () => Promise<Result>): Promise<Result> {
  // Browsers offer locks to pages on secure addresses only; the others at least keep order within the page.
  if (!navigator.locks) {
    const mine = (turns.get(row) ?? Promise.resolve()).then(work, work)
    turns.set(row, mine)
    return mine
  }
  const name = `wrenfold-sync ${row}`
  let begun = false
  const turn = () => {
    begun = true
    return work()
  }
  try {
    return await navigator.locks.request(name, { signal: AbortSignal.timeout(LONGEST_TURN) }, turn)
  } catch (error) {
    if (begun) throw error
    return navigator.locks.request(name, { steal: true }, turn)
  }
}
