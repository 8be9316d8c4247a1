/**
 * A text of the application, sentence by sentence and however many things it counts: "3 shifts waiting" is "# shifts waiting".
 * As numbers, because the list of all texts is long and needn't be read.
 */
export function keysOf(text: string): number[] {
  const counted = text.replace(/\d+([.,:]\d+)*/g, '#').replace(/\s+/g, ' ')
  return counted
    .trim()
    .split(/(?<=[.!?:]) /)
    .map(keyOf)
}

function keyOf(sentence: string): number {
  let key = 0x811c9dc5
  for (let at = 0; at < sentence.length; at++) key = Math.imul(key ^ sentence.charCodeAt(at), 0x01000193)
  return key >>> 0
}

let reading: Promise<Set<number>> | undefined

/**
 * The texts that the build found in the application. What people write is in none of them, so it is never sent to the public
 * translation service: names, messages, reports.
 */
export function ownTexts(): Promise<Set<number>> {
  reading ??= fetch(`${import.meta.env.BASE_URL}own-texts.json`)
    .then(async (answer) => new Set<number>(answer.ok ? await answer.json() : []))
    .catch(() => {
      reading = undefined
      return new Set()
    })
  return reading
}

/** The website outside the application is public, and written in a place of its own. */
export const isPublic = () => !window.location.pathname.startsWith(import.meta.env.BASE_URL)
