import { html, type Markup } from '../../core/html'

interface Card {
  id: string
  title: string | null
  /** What it is called as long as nobody gave it a name. */
  kind: string
  pill: Markup
  past?: boolean
}

/** A warranty or a callback as it stands in every list. `lines` say what is known of it, `buttons` what can be done. */
export function card({ id, title, kind, pill, past }: Card, lines: (Markup | false)[], buttons?: Markup): Markup {
  return html`<li data-id="${id}" class="${past && 'past'}">
    <header><div><h3${title && html` data-no-tr`}>${title || kind}</h3></div>${pill}</header>
    ${lines.map((line) => line && html`<p>${line}</p>`)}
    ${buttons && html`<div class="acts">${buttons}</div>`}</li>`
}

/** One fact with its icon; nothing where there is none. */
export function fact(icon: string, text: unknown): Markup | false {
  return text ? html`<i data-ic="${icon}"></i><span>${text}</span>` : false
}
