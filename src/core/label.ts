import { html, type Markup } from './html'

/** A label whose text begins with a pictograph: the text stays whole, the line icon is what people see. */
export function pictured(icon: string, text: string): Markup {
  const [sign = '', ...words] = text.split(' ')
  return html`<i data-ic=${icon}></i><span class="pic">${sign} </span>${words.join(' ')}`
}
