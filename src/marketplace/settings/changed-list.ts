import { isSame, mergedList } from '../../core/changes'

/** Puts what somebody has changed in a list onto what is stored by now, and gives the whole of it. */
export type ChangedList = (entered: string[], now: string[]) => string[]

/** For a list that said `begun` when they began. Each call counts as a try to store it. */
export function changedList(begun: string[]): ChangedList {
  let tried: string[] | undefined
  return (entered, now) => {
    const known = [...begun, ...(tried ?? [])]
    // The answer to an earlier try may have got lost. What is stored now tells which of its changes arrived.
    const before = tried ? now.filter((entry) => known.includes(entry)) : begun
    tried = [...known, ...entered]
    // What nobody else has changed also keeps its order.
    return isSame(now, before) ? entered : mergedList(now, before, entered)
  }
}
