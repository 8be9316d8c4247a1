/** What heads a row, a column or a part of a document is the page's own, unless it is marked as somebody's. */
const HEAD = /^<(?:th|h[2-6])\b(?![^<>]*data-no-tr)[^<>]*>$/

/** Markup that is safe to put into the page: everything in it has been escaped. */
export class Markup {
  constructor(
    readonly text: string,
    private readonly written: readonly string[] = [],
    private readonly values: readonly unknown[] = [],
  ) {}

  toString(): string {
    return this.text
  }

  /** The same with the page's own words put in others. What people wrote was put into it, and stays as it is. */
  reworded(wording: (text: string) => string): string {
    if (!this.written.length) return this.text
    let isTag = false
    const reword = (part: string) => {
      if (part === '<' || part === '>') isTag = part === '<'
      return isTag || part === '>' ? part : wording(part)
    }
    const put = (value: unknown, isHead: boolean): string => {
      if (isTag) return fill(value)
      if (value instanceof Markup) return value.reworded(wording)
      if (Array.isArray(value)) return value.map((one) => put(one, isHead)).join('')
      return isHead ? wording(fill(value)) : fill(value)
    }
    let all = ''
    for (const [at, text] of this.written.entries()) {
      all += text.replace(/[<>]|[^<>]+/g, reword)
      // What was put into the tag before it belongs to it.
      all += put(this.values[at] ?? '', HEAD.test(all.slice(all.lastIndexOf('<'))))
    }
    return all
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
  return new Markup(String.raw({ raw: strings }, ...values.map(fill)), strings, values)
}

/** A word of the page's own that comes from elsewhere in the code. */
export const ownWord = (text: string) => new Markup(esc(text), [esc(text)])

/** What somebody wrote: it stays in their words, whatever language the page speaks. Nothing where they wrote nothing. */
export const theirs = (text: string | null | undefined): Markup | false =>
  Boolean(text) && html`<span data-no-tr>${text}</span>`

/** An email address, which a narrow cell breaks behind the @. */
export const mailAddress = (address: string | null | undefined): Markup =>
  html`${(address ?? '').split(/(?<=@)/).map((part) => html`${part}<wbr>`)}`

export function draw(element: Element | null | undefined, markup: Markup): void {
  if (element) element.innerHTML = markup.text
}
