import { html, type Markup } from '../../src/core/html'

export interface Letter {
  /** The paragraphs before the button; text or markup made with `html`. */
  text: (string | Markup)[]
  button?: { label: string; address: string }
  /** Small print under the button. */
  note?: string
}

/**
 * The one form of the platform's own mails. Mail programs know no stylesheets, so everything stands on its element;
 * the colours are those of the tokens by day.
 */
export function letter({ text, button, note }: Letter): string {
  const paragraph = (content: string | Markup) => html`<p style="margin:0 0 16px">${content}</p>`
  return html`<div style="max-width:520px;margin:0 auto;padding:32px 20px;font:16px/1.5 system-ui,-apple-system,'Segoe UI',Roboto,Arial,sans-serif;color:#122427">
<p style="margin:0 0 24px;font-size:17px;font-weight:600;color:#007168">Wrenfold</p>
${text.map(paragraph)}
${
  button &&
  html`<p style="margin:24px 0"><a href="${button.address}" style="display:inline-block;padding:12px 20px;border-radius:6px;background:#007168;color:#fff;font-weight:600;text-decoration:none">${button.label}</a></p>`
}
${note && html`<p style="margin:24px 0 0;padding-top:16px;border-top:1px solid #dbe1e1;font-size:14px;color:#4d5b5e">${note}</p>`}
</div>`.toString()
}
