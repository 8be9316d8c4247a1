// The first view of a page stands sooner without the contents of the others. build/includes.ts leaves those within their views as
// text; they join the page once the first view stands, or as soon as somebody opens another.

let texts = [...(globalThis.document?.querySelectorAll<HTMLScriptElement>('.view > script[type="text/html"]') ?? [])]
let waiting: (() => unknown)[] = []

/** Runs when the closed views get their contents. On a page that is whole it never does. */
export function whenWhole(work: () => unknown): void {
  if (texts.length) waiting.push(work)
}

/** Does what all of a page needs: to what stands there at once, and to the rest when it joins. */
export function throughout(work: () => unknown): void {
  work()
  whenWhole(work)
}

/** Gives the closed views their contents. A view that was taken away, because somebody has no right to see it, stays away. */
export function completePage(): void {
  const [joining, works] = [texts, waiting]
  texts = []
  waiting = []
  for (const text of joining) if (text.isConnected) text.outerHTML = text.text
  for (const work of works) {
    try {
      work()
    } catch (error) {
      reportError(error)
    }
  }
}
