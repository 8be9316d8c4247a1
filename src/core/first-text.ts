/** The texts as they stood in the page before a language or a trade's wording was laid over them. */
const first = new WeakMap<Text, string>()

/** The text that a piece of the page had when it was first looked at: what everything that rewords the page starts from. */
export function firstText(text: Text): string {
  if (!first.has(text)) first.set(text, text.data)
  return first.get(text)!
}
