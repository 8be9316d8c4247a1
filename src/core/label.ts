import { draw, html, type Markup } from './html'

/** The line icon that people see in place of a pictograph, by the name of the icon. */
const SIGNS: Record<string, string> = {
  add: '➕ ＋',
  back: '↩',
  ban: '⛔ 🚫',
  bell: '🔔',
  box: '📦 🛒',
  briefcase: '🧰 💼',
  building: '🏗',
  calendar: '📅 🗓',
  camera: '📷 📸',
  card: '💳',
  chart: '📊 📈',
  chat: '💬',
  check: '✅ 👍',
  clipboard: '📋 🗒',
  clock: '⏱ ⏳ 🕓 🕘 🕐 ⏰',
  compass: '🧭',
  copy: '⧉',
  doc: '📄 📂',
  download: '⬇',
  drop: '🧼',
  edit: '✏ ✍ ✨ 📝',
  heart: '🩺',
  leaf: '🌿',
  link: '🔗',
  location: '📍 📌',
  mail: '📧 ✉',
  money: '💵 💰 💸',
  phone: '📱 📲 📞',
  print: '🖨',
  receipt: '🧾',
  refresh: '🔄 🔁 ♻ ↻',
  search: '🔍 🔎',
  send: '📤 🚀',
  settings: '⚙',
  shield: '🛡 🦺 🪖',
  tool: '🔧 🛠',
  trash: '🗑',
  truck: '🚚 🚗',
  user: '👤 👷',
  users: '👥 🤝 🔀',
  view: '👁',
  warn: '⚠ 🔴 🚩',
}
const ICONS = new Map(Object.entries(SIGNS).flatMap(([icon, signs]) => signs.split(' ').map((sign) => [sign, icon])))

/** A label as it is drawn: one that begins with a pictograph shows the line icon instead, its text stays whole. */
export function pictured(text: string): Markup {
  const [, sign = '', rest = ''] = /^(\S+\s+)(.+)$/s.exec(text) ?? []
  const icon = ICONS.get(sign.replace(/[\uFE0E\uFE0F]/, '').trim())
  return icon ? html`<i data-ic=${icon}></i><span class="pic">${sign}</span>${rest}` : html`${text}`
}

/** A state as it stands on a pill, whose own mark says what the sign before the words does. */
export function onPill(text: string): Markup {
  const [, sign, words] = /^([^\p{L}\p{N}]+)(.+)$/su.exec(text) ?? []
  return words ? html`<span class="pic">${sign}</span>${words}` : html`${text}`
}

/** A button for a place that the page's own markup leaves open. */
export function makeButton(label: string, className: string): HTMLButtonElement {
  const button = document.createElement('button')
  button.type = 'button'
  button.className = className
  draw(button, pictured(label))
  return button
}
