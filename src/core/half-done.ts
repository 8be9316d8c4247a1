type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement

declare global {
  interface Window {
    /** A clock-in takes a while to find out where the phone is. */
    __clockBusy?: boolean
  }
}

const FIELDS = 'textarea, select, input'
/** Boxes and buttons keep the focus after a press, and nobody is typing there. */
const TYPED = 'textarea, select, input:not([type="checkbox"], [type="radio"], [type="button"], [type="submit"])'

/** What somebody has typed into, chosen in or ticked. What the page itself filled in says nothing. */
const touched = new Set<Field>()
const holders: (() => boolean)[] = []
const keepers: ((field: Field) => boolean)[] = []

globalThis.document?.addEventListener(
  'input',
  ({ target }) => (target as Element).matches?.(FIELDS) && touched.add(target as Field),
  true,
)

/** Names something that somebody has begun and that stands in no field: photos that were taken, lines that were added. */
export function alsoHalfDone(holds: () => boolean): void {
  holders.push(holds)
}

/** Names fields whose entries the device keeps by itself, and offers to whoever comes back. */
export function alsoKept(keeps: (field: Field) => boolean): void {
  keepers.push(keeps)
}

/** The entries that would be gone with the page. Nobody keeps a password, and no words say a file. */
export function lostWithPage(): Field[] {
  const fields = unsentIn(document).filter(({ type }) => type !== 'password' && type !== 'file')
  return fields.filter((field) => !keepers.some((keeps) => keeps(field)))
}

/** The fields in a part of the page with something that was entered and not sent. What is searched for is no work. */
export function unsentIn(part: Node): Field[] {
  for (const field of touched) if (!field.isConnected) touched.delete(field)
  return [...touched].filter((field) => part.contains(field) && field.type !== 'search' && isChanged(field))
}

/**
 * For a form that keeps what it says once that is saved. The answer is called then: only what was entered since could still
 * get lost with the page.
 */
export function sending(form: HTMLFormElement): () => void {
  const sent = unsentIn(form).map((field) => [field, entryOf(field)] as const)
  return () => {
    for (const [field, entry] of sent) if (entryOf(field) === entry) touched.delete(field)
  }
}

/** For a field that is stored as soon as somebody has changed it. */
export function forget(field: Field): void {
  touched.delete(field)
}

const entryOf = (field: Field) => ('checked' in field ? `${field.checked} ${field.value}` : field.value)

/** The field that somebody is in. */
export function fieldInUse(): Element | null {
  const field = document.activeElement
  return field?.matches(TYPED) ? field : null
}

/** Whether somebody has begun something that no words can say: a signature, photos, a clock-in under way. */
export function isMoreThanWords(): boolean {
  const signed = [...document.querySelectorAll('canvas')].some(({ _drawn }) => _drawn)
  return signed || Boolean(window.__clockBusy) || holders.some((holds) => holds())
}

/** Whether a reload would take anything away from somebody. */
export function isHalfDone(): boolean {
  if (isMoreThanWords() || unsentIn(document).length) return true
  // A field in a dialog that has just closed keeps the focus until the next frame.
  const open = [fieldInUse(), ...document.querySelectorAll('dialog, [role="dialog"], .dlg, [aria-busy="true"]')]
  // Whoever has pressed "Sign in" would find an empty form.
  const passwords = [...document.querySelectorAll<HTMLInputElement>('[type="password"]')].filter(({ value }) => value)
  return [...open, ...passwords].some((element) => element?.checkVisibility())
}

function isChanged(field: Field): boolean {
  if (field instanceof HTMLSelectElement) {
    const first = [...field.options].find(({ defaultSelected }) => defaultSelected) ?? field.options[0]
    return field.selectedOptions[0] !== first
  }
  if (field instanceof HTMLInputElement) {
    if (field.type === 'file') return Boolean(field.files?.length)
    if (['checkbox', 'radio'].includes(field.type)) return field.checked !== field.defaultChecked
  }
  return field.value !== field.defaultValue
}
