import { html, type Markup, safe } from '../../src/core/html'
import { callAddress, webAddress } from '../../src/core/web-address'
import type { Letterhead } from './letterhead'

export interface Letter {
  /** A text becomes a paragraph; markup made with `html` stands as it is. */
  text: (string | Markup)[]
  button?: { label: string; address: string }
  /** Small print under the button. */
  note?: string | Markup
  /** The text has backgrounds of its own, made for white paper: it stays white by night. */
  white?: boolean
}

// Mail programs know no stylesheets of ours, so everything stands on its element, in the tokens' colours by day.
// What papers are made of, their tables above all, is dressed in the head, which most programs read. Those that have a night
// find it there, too; the others turn the colours themselves.
const RULES = safe(`:root { color-scheme: light dark; supported-color-schemes: light dark }
.ink a { color: #007168 }
.ink h2 { margin: 24px 0 8px; font-size: 18px; line-height: 1.3 }
.ink table { width: 100%; margin: 16px 0; border-collapse: collapse }
.ink th, .ink td { padding: 8px 12px 8px 0; border-bottom: 1px solid #dbe1e1; text-align: left; vertical-align: top }
.ink th { width: 130px; color: #4d5b5e; font-weight: normal }
.ink .r { text-align: right }
.ink .muted { color: #4d5b5e; font-size: 14px }
@media (prefers-color-scheme: dark) {
  .ground { background: #0d1415 !important }
  .sheet { background: #151e20 !important; border-left-color: #2b3638 !important; border-right-color: #2b3638 !important; border-bottom-color: #2b3638 !important }
  .ink { color: #e8eeee !important }
  .ink a { color: #7fd6ca !important }
  .ink a.button { color: #fff !important }
  .quiet, .quiet a, .ink th, .ink .muted { color: #aab5b6 !important; border-color: #2b3638 !important }
  .ink td { border-color: #2b3638 !important }
}
@media (max-width: 480px) { .sheet { padding: 24px 20px !important } .button { display: block !important } }`)
const FONT = `font-family:system-ui,-apple-system,'Segoe UI',Roboto,'Helvetica Neue',Arial,sans-serif`

const MARKS: Record<string, string> = {
  en: 'This email is from a business that uses Wrenfold.',
  es: 'Este correo es de una empresa que usa Wrenfold.',
  fr: 'Ce courriel vient d’une entreprise qui utilise Wrenfold.',
  de: 'Diese E-Mail kommt von einem Betrieb, der Wrenfold nutzt.',
  hi: 'यह ईमेल Wrenfold इस्तेमाल करने वाले एक व्यवसाय की ओर से है।',
  zh: '此邮件来自使用 Wrenfold 的商家。',
  ru: 'Это письмо от компании, которая пользуется Wrenfold.',
}
/** It stands at the foot, but is written first: a text that a page wrote may swallow whatever comes after it. */
const mark = (language: string) =>
  html`<tfoot><tr><td class="quiet" align="center" style="padding:16px;color:#4d5b5e;${FONT};font-size:13px">${MARKS[language]}</td></tr></tfoot>`

/** The one form of every mail that leaves: who writes, the text, its button, how to reach them. */
export function letter(head: Letterhead, { text, button, note, white }: Letter, language = 'en'): string {
  const [sheet, ink, quiet] = white ? ['', '', ''] : ['sheet', 'ink', 'quiet']
  return html`<!doctype html>
<html lang="${language}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta name="color-scheme" content="light dark">
<style>${RULES}</style>
</head>
<body class="ground" style="margin:0;padding:0;background:#f1f5f5">
<table role="presentation" width="100%" cellpadding="0" cellspacing="0" style="border-collapse:collapse"><tr><td align="center" style="padding:24px 12px">
<table role="presentation" width="100%" cellpadding="0" cellspacing="0" style="max-width:600px;border-collapse:separate">
${head.business && mark(language)}
<tr><td class="${sheet}" style="padding:32px 36px;border:1px solid #dbe1e1;border-top:4px solid ${head.colour};border-radius:10px;background:#fff;${FONT};font-size:16px;line-height:1.5;text-align:left">
<div class="${ink}" style="color:#122427">
${masthead(head)}
${text.map((part) => (typeof part === 'string' ? html`<p style="margin:0 0 16px">${part}</p>` : part))}
${button && buttonTo(button.address, button.label, head.colour)}
</div>
${note && html`<p class="${quiet}" style="margin:24px 0 0;color:#4d5b5e;font-size:14px">${note}</p>`}
${reach(head, quiet)}
</td></tr>
</table>
</td></tr></table>
</body>
</html>`.toString()
}

/** The logo stands on white by night, too: most are drawn for paper. Where pictures aren't shown it leaves no gap. */
function masthead({ name, logo }: Letterhead): Markup {
  const picture =
    logo &&
    html`<div style="font-size:0;line-height:0"><img src="${logo}" alt="" height="48" style="height:48px;max-width:220px;margin:0 0 12px;border-radius:6px;background:#fff;object-fit:contain"></div>`
  return html`${picture}<p style="margin:0 0 24px;font-size:20px;line-height:1.3;font-weight:700">${name}</p>`
}

function buttonTo(address: string, label: string, colour: string): Markup {
  return html`<p style="margin:24px 0"><a class="button" href="${address}" style="display:inline-block;padding:13px 24px;border-radius:6px;background:${colour};color:#fff;font-weight:600;text-align:center;text-decoration:none">${label}</a></p>`
}

function reach({ name, contact: { address, phone, email } }: Letterhead, quiet: string): Markup | false {
  if (!address && !phone && !email) return false
  const ways = [
    phone && html`<a href="${callAddress(phone)}" style="color:#4d5b5e">${phone}</a>`,
    email && html`<a href="mailto:${email}" style="color:#4d5b5e">${email}</a>`,
  ].filter(Boolean)
  return html`<div class="${quiet}" style="margin:32px 0 0;padding:16px 0 0;border-top:1px solid #dbe1e1;color:#4d5b5e;font-size:14px;line-height:1.5"><b>${name}</b><br>${address}${address && ways.length > 0 && html`<br>`}${ways.map((way, at) => html`${at > 0 && ' · '}${way}`)}</div>`
}

// Anybody who is signed in can write such a text. None of these looks beyond the next tag of its kind, so that a text full
// of tags that nobody closed takes no longer than another.
const LINK = /<a(\s[^<>]*)>((?:(?!<a\s|<\/a>)[\s\S])*)<\/a>/gi
const LINE = /<p(?:\s[^<>]*)?>\s*<a(\s[^<>]*)>((?:(?!<a\s|<\/a>)[\s\S])*)<\/a>\s*<\/p>/gi
const SMALL_PRINT = /<p\s[^<>]*>(?:(?!<p)[\s\S])*<\/p>\s*$/i
const UNSEEN = /<(style|head|title)[\s>](?:(?!<\/?\1[\s>])[\s\S])*<\/\1>/gi

function addressIn(attributes: string): string {
  return decode(/\shref="([^"]*)"/i.exec(attributes)?.[1] ?? '')
}

/** What stands in the body of a whole page; a part of one is all body. */
function bodyOf(markup: string): string {
  const start = /<body[^<>]*>/i.exec(markup)
  const end = markup.toLowerCase().lastIndexOf('</body>')
  return start && end > start.index ? markup.slice(start.index + start[0].length, end) : markup
}

/** Rules of a text would hold for all of the letter, and hide from whom it is. */
const RULED = /<(?=\/?(?:style|link)\b)/gi

/**
 * A text that a page wrote, as a letter: the link that has a paragraph to itself becomes the button, where it stands.
 * Without one, a text that writes out a single address gets its button at the end, before the small print.
 */
export function letterFrom(markup: string, head: Letterhead): Letter {
  const text = bodyOf(markup).replace(RULED, '&lt;')
  const line = [...text.matchAll(LINE)].find(([, attributes]) => /^https?:/i.test(addressIn(attributes!)))
  const writtenOut = [...text.matchAll(LINK)].filter(([, , words]) => ADDRESS.test(asText(words!)))
  const inText = writtenOut.map(([, attributes]) => addressIn(attributes!)).filter(webAddress)
  const address = line ? addressIn(line[1]!) : new Set(inText).size === 1 && inText[0]
  const [from, to] = line
    ? [line.index, line.index + line[0].length]
    : Array(2).fill(SMALL_PRINT.exec(text)?.index ?? text.length)
  const [before, after] = [text.slice(0, from), text.slice(to)]
  const button = address && buttonTo(address, labelOf(address, line ? asText(line[2]!) : ''), head.colour)
  return {
    text: [safe(before), ...(button ? [button] : []), safe(after)],
    white: /background|bgcolor/i.test(before + after),
  }
}

/** Words that are an address. Their first dot or slash decides: tried from each, a text full of dots would take hours. */
const ADDRESS = /^https?:|^\S[^\s./]*[./]\S+$/i

/** An address is no label: it says nothing to its reader and looks like a fraud. */
function labelOf(address: string, words: string): string {
  if (words && !ADDRESS.test(words)) return words
  const { hostname, pathname, searchParams } = new URL(address)
  if (searchParams.has('t')) return 'View online'
  return `Open ${pathname.startsWith('/app/') ? 'Wrenfold' : hostname}`
}

/** What a mail says to programs that show no markup. */
export function asText(markup: string): string {
  const text = markup
    .replace(UNSEEN, '')
    .replace(/\s+/g, ' ')
    .replace(LINK, (_link, attributes: string, label: string) => {
      const address = addressIn(attributes)
      const words = label.replace(/<[^<>]*>/g, '').trim()
      return !/^https?:/i.test(address) || words === address ? words : `${words}: ${address}`
    })
    .replace(/<li(?:\s[^<>]*)?>/gi, '\n- ')
    .replace(/<\/(p|div|h\d|ul|ol|table)>/gi, '\n\n')
    .replace(/<br[^<>]*>|<\/tr>/gi, '\n')
    .replace(/<\/t[dh]>/gi, '  ')
    .replace(/<[^<>]*>/g, '')
  const lines = decode(text).split('\n')
  return lines
    .map((line) => line.trim())
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}

const SIGNS: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', nbsp: ' ', '#39': "'" }

function decode(text: string): string {
  return text.replace(/&(amp|lt|gt|quot|nbsp|#39);/g, (_sign, name: string) => SIGNS[name]!)
}
