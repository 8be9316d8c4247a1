/** Something that can be set, and where. */
export interface Named<Element = unknown> {
  label: string
  section: string
  /** What its panel says, for whoever looks for a word of that. */
  about: string
  element: Element
}

const MOST = 8

/** The settings whose name holds every typed word, then those whose section or explanation does. */
export function findSettings<Setting extends Named>(all: Setting[], typed: string): Setting[] {
  const words = typed.toLowerCase().split(/\s+/).filter(Boolean)
  const holds = (text: string) => words.every((word) => text.toLowerCase().includes(word))
  const called = all.filter(({ label }) => holds(label))
  const told = all.filter(({ label, section, about }) => !holds(label) && holds(`${label} ${section} ${about}`))
  return [...called, ...told].slice(0, MOST)
}
