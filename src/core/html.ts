/** Markup that is safe to put into the page: everything in it has been escaped. */
export class Markup {
  constructor(readonly text: string) {}
  toString(): string {
    return this.text
  }
}

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' }

export function esc(value: unknown): string {
  return value == null ? '' : String(value).replace(/[&<>"']/g, (sign) => ENTITIES[sign] as string)
}

/** Markup from elsewhere that is known to be safe. */
export function safe(text: string): Markup {
  return new Markup(text)
}

function fill(value: unknown): string {
  if (value instanceof Markup) return value.text
  if (Array.isArray(value)) return value.map(fill).join('')
  return value === false ? '' : esc(value)
}

/** Markup with every value escaped; nested `html` and lists of it are put in as they are, `false` and missing values leave nothing. */
export function html(strings: TemplateStringsArray, ...values: unknown[]): Markup {
  return new Markup(String.raw({ raw: strings }, ...values.map(fill)))
}

/** An email address, which a narrow cell breaks behind the @. */
export const mailAddress = (address: string | null | undefined): Markup =>
  html`${(address ?? '').split(/(?<=@)/).map((part) => html`${part}<wbr>`)}`

export function draw(element: Element | null | undefined, markup: Markup): void {
  if (element) element.innerHTML = markup.text
}
