import { type Namespace, WF } from '../core/namespace'
import { toast } from '../core/toast'
import { completePage } from '../core/whole-page'

/** What the consoles open with. The code of other views may still have to come. */
export const FIRST_VIEWS = ['view-today', 'view-overview', 'view-clock']

type Fetch = () => Promise<unknown>

let fetches: Fetch[] = []
let fetched: Promise<void> | undefined

/** Names the areas that the first view does without. */
export function laterAreas(areas: Fetch[]): void {
  fetches = areas
}

/** Fetches them, once. An area that can't be had leaves the others working. */
export function fetchLaterAreas(): Promise<void> {
  completePage()
  fetched ??= keepPress(
    Promise.allSettled(fetches.map((fetch) => fetch())).then((results) => {
      if (results.every(({ status }) => status === 'fulfilled')) return
      toast('Some pages could not be loaded. Check your connection, then reload.')
    }),
  )
  return fetched
}

/** A button stands in the page before its code is there. Whoever has pressed it by then gets what they asked for. */
async function keepPress(coming: Promise<void>): Promise<void> {
  let pressed: HTMLElement | undefined
  const hold = (event: Event) => {
    const button = (event.target as Element).closest<HTMLElement>('.view button')
    if (!button || FIRST_VIEWS.includes(button.closest('.view')!.id)) return
    event.stopPropagation()
    // Nor is its form sent yet: it would be once more with the press.
    event.preventDefault()
    pressed = button
  }
  document.addEventListener('click', hold, true)
  await coming
  document.removeEventListener('click', hold, true)
  // Its view wires it in this turn.
  setTimeout(() => pressed?.click())
}

type Offer = (...details: any) => any
/** What areas offer each other to call. */
type Offers = {
  [Name in keyof Namespace as NonNullable<Namespace[Name]> extends Offer ? Name : never]-?: NonNullable<Namespace[Name]>
}
type Answer<Name extends keyof Offers> = Offers[Name] extends (...details: any) => infer Result
  ? Awaited<Result>
  : never

/** Runs what an area offers under this name, fetching it if need be. A failure stays with it; a page may lack the area. */
export async function run<Name extends keyof Offers>(
  name: Name,
  ...details: Offers[Name] extends (...details: infer Details) => any ? Details : never
): Promise<Answer<Name> | undefined> {
  try {
    if (!WF[name]) await fetchLaterAreas()
    return await (WF[name] as Offer | undefined)?.(...details)
  } catch (error) {
    reportError(error)
  }
}
