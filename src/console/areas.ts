type Fetch = () => Promise<unknown>

let fetches: Fetch[] = []
let fetched: Promise<unknown> | undefined

/** Names the areas that the first view does without. */
export function laterAreas(areas: Fetch[]): void {
  fetches = areas
}

/** Fetches them, once. An area that can't be had leaves the others working. */
export function fetchLaterAreas(): Promise<unknown> {
  fetched ??= Promise.allSettled(fetches.map((fetch) => fetch()))
  return fetched
}
