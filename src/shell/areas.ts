import { WF } from '../core/namespace'
import { toast } from '../core/toast'

type Fetch = () => Promise<unknown>

let fetches: Fetch[] = []
let fetched: Promise<void> | undefined

/** Names the areas that the first view does without. */
export function laterAreas(areas: Fetch[]): void {
  fetches = areas
}

/** Fetches them, once. An area that can't be had leaves the others working. */
export function fetchLaterAreas(): Promise<void> {
  fetched ??= Promise.allSettled(fetches.map((fetch) => fetch())).then((results) => {
    if (results.every(({ status }) => status === 'fulfilled')) return
    toast('Some pages could not be loaded. Check your connection, then reload.')
  })
  return fetched
}

/** Runs what an area offers under this name, fetching it if need be. A failure stays with it; a page may lack the area. */
export async function run(name: string, ...details: unknown[]): Promise<unknown> {
  const offers = WF as unknown as Record<string, ((...details: unknown[]) => unknown) | undefined>
  try {
    if (!offers[name]) await fetchLaterAreas()
    return await offers[name]?.(...details)
  } catch (error) {
    reportError(error)
  }
}
