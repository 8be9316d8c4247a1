/*
 * Keeps the line drawings as fragments of SVG and turns them into whole svg elements. The small
 * helpers at the end build the fragments once, as the module loads, and `drawing` wraps one of
 * them with its size, line width and accessible name. From there `iconize` puts drawings into a
 * text, while `mountIcons` and the observer of `keepIconsDrawn` hand placeholder elements of the
 * live page to `fill`. That marks each as done, keeps a parsed copy for the next one of the same
 * name, and names a button or link that shows nothing but the icon.
 */
import { html, type Markup, safe } from '../core/html'

/** The line drawings of the application, on a grid of 24 × 24. Closed shapes are tinted, lines are not. */
export const ICONS = {
  view: shape('M2.5 12S6 5.8 12 5.8 21.5 12 21.5 12 18 18.2 12 18.2 2.5 12 2.5 12z') + circle(12, 12, 2.8),
  edit: shape('M5 15.8L15.6 5.2l3.2 3.2L8.2 19H5z') + line('M13 20.5h7'),
  trash: shape('M6.5 7.5h11l-.9 13H7.4z') + line('M4.5 7.5h15M9.5 7.5V4.2h5v3.3M10.3 11v6M13.7 11v6'),
  add: line('M12 5v14M5 12h14'),
  close: line('M6 6l12 12M18 6L6 18'),
  share: line(
    'M10 13.9a3.8 3.8 0 0 0 5.5.1l3-3a3.8 3.8 0 0 0-5.4-5.4L11.9 6.8M14 10.1a3.8 3.8 0 0 0-5.5-.1l-3 3a3.8 3.8 0 0 0 5.4 5.4l1.2-1.2',
  ),
  link: line(
    'M10 13.9a3.8 3.8 0 0 0 5.5.1l3-3a3.8 3.8 0 0 0-5.4-5.4L11.9 6.8M14 10.1a3.8 3.8 0 0 0-5.5-.1l-3 3a3.8 3.8 0 0 0 5.4 5.4l1.2-1.2',
  ),
  print: shape('M7.5 17H4V8.5h16V17h-3.5') + line('M7.5 8.5v-5h9v5M7.5 13.5h9v7h-9z'),
  mail: shape('M3 5.5h18v13H3z') + line('M3.4 6l8.6 7 8.6-7'),
  send: shape('M3.5 11.5L20.5 4l-5 16-4.3-6.4z') + line('M11.2 13.6L20.5 4'),
  doc: shape('M6 3.5h8l4.5 4.5v12.5H6z') + line('M14 3.5V8h4.5M9 12.5h6M9 16h6'),
  receipt:
    shape('M6 3.5l2 1.4 2-1.4 2 1.4 2-1.4 2 1.4 2-1.4v17l-2-1.4-2 1.4-2-1.4-2 1.4-2-1.4-2 1.4z') +
    line('M9 9.5h6M9 13.5h6'),
  download: line('M12 4v10.5M7.8 10.4l4.2 4.2 4.2-4.2M4.5 15.5v4h15v-4'),
  check: line('M5 12.6l4.6 4.6L19.2 7.4'),
  warn: shape('M12 4l9 15.5H3z') + line('M12 10v4.5M12 16.9v.1'),
  back: line('M19.5 12h-15M10.5 6l-6 6 6 6'),
  ext: line('M13.5 4.5h6v6M19 5l-8 8M17.5 14v5.5h-13v-13H10'),
  search: disc(10.5, 10.5, 6) + line('M15 15l5 5'),
  settings:
    shape(
      'M10.4 5.6L10.7 3.1L13.3 3.1L13.6 5.6L15.4 6.4L17.3 4.8L19.2 6.7L17.6 8.6L18.4 10.4L20.9 10.7L20.9 13.3L18.4 13.6L17.6 15.4L19.2 17.3L17.3 19.2L15.4 17.6L13.6 18.4L13.3 20.9L10.7 20.9L10.4 18.4L8.6 17.6L6.7 19.2L4.8 17.3L6.4 15.4L5.6 13.6L3.1 13.3L3.1 10.7L5.6 10.4L6.4 8.6L4.8 6.7L6.7 4.8L8.6 6.4z',
    ) + circle(12, 12, 2.7),
  location: shape('M12 21c4.6-4.8 7-8.2 7-11a7 7 0 0 0-14 0c0 2.8 2.4 6.2 7 11z') + circle(12, 10, 2.4),
  calendar: shape('M4 6h16v14H4z') + line('M4 10.5h16M8.5 3.5V8M15.5 3.5V8'),
  clock: disc(12, 12, 8.5) + line('M12 7v5.2l3.3 2'),
  user: disc(12, 8, 3.8) + shape('M4.8 20c.5-4.1 3.4-6.2 7.2-6.2s6.7 2.1 7.2 6.2z'),
  users:
    disc(9, 8.3, 3.4) +
    shape('M2.8 19.5c.4-3.7 2.9-5.6 6.2-5.6s5.8 1.9 6.2 5.6z') +
    line('M15.4 5.2a3.3 3.3 0 0 1 0 6.3M17.8 14.4c2 .7 3.2 2.5 3.4 5.1'),
  money: line(
    'M12 3v18M16.4 7.8c-.7-1.5-2.3-2.3-4.4-2.3-2.5 0-4.2 1.2-4.2 3.1 0 4.4 8.9 2.3 8.9 6.8 0 2-1.9 3.1-4.7 3.1-2.3 0-4.1-.9-4.8-2.6',
  ),
  card: shape('M3 6h18v12.5H3z') + line('M3 10h18M6.5 14.8h4'),
  phone: shape(
    'M5.5 3.8h3.6l1.6 4.4-2.2 1.6a12 12 0 0 0 5.7 5.7l1.6-2.2 4.4 1.6v3.6a1.8 1.8 0 0 1-1.9 1.8C10.6 19.7 4.3 13.4 3.7 5.7a1.8 1.8 0 0 1 1.8-1.9z',
  ),
  copy: shape('M8.5 8.5h11v11h-11z') + line('M15.5 8.5v-4h-11v11h4'),
  refresh: line('M5 11a7 7 0 0 1 12.3-3.6l2.2 2.1M19.5 5v4.5H15M19 13a7 7 0 0 1-12.3 3.6l-2.2-2.1M4.5 19v-4.5H9'),
  bell:
    shape('M5 17c1.4-1.5 1.7-3 1.7-6.2a5.3 5.3 0 0 1 10.6 0c0 3.2.3 4.7 1.7 6.2z') +
    line('M10 19.8a2.2 2.2 0 0 0 4 0M12 3.5v2'),
  briefcase: shape('M3.5 7.5h17v12h-17z') + line('M8.5 7.5v-3h7v3M3.5 12.8h17'),
  box: shape('M12 3.2l8 4.3v9l-8 4.3-8-4.3v-9z') + line('M4.3 7.6l7.7 4.2 7.7-4.2M12 11.8v8.6'),
  clipboard: shape('M5.5 5h13v15.5h-13z') + line('M9 3.5h6v3H9zM9 11h6M9 15h6'),
  camera: shape('M3.5 7.5H8l1.6-2.8h4.8L16 7.5h4.5v12h-17z') + circle(12, 13, 3.4),
  compass: disc(12, 12, 8.5) + line('M15.4 8.6l-2 4.8-4.8 2 2-4.8z'),
  building: shape('M5.5 4h13v16.5h-13z') + line('M9 8h2M13 8h2M9 12h2M13 12h2M10 20.5v-4.2h4v4.2'),
  drop: shape('M12 3.5c3.7 4.4 5.8 7.5 5.8 10.4a5.8 5.8 0 0 1-11.6 0c0-2.9 2.1-6 5.8-10.4z'),
  heart: shape('M12 20C6.2 15.6 3.5 12.3 3.5 8.9A4.5 4.5 0 0 1 12 7.1a4.5 4.5 0 0 1 8.5 1.8c0 3.4-2.7 6.7-8.5 11.1z'),
  leaf: shape('M6.5 17.5C3.5 10 9 4.5 20 4c.5 11-5.5 16.5-13.5 13.5z') + line('M4 20.5c2-5 5-8 9.5-10.5'),
  upload: line('M12 14.5V4M7.8 8.2L12 4l4.2 4.2M4.5 15.5v4h15v-4'),
  play: shape('M7 4.5l12.5 7.5L7 19.5z'),
  ban: disc(12, 12, 8.5) + line('M6 6l12 12'),
  chat: shape('M4 5h16v11.5h-9L6.5 20v-3.5H4z'),
  tool: shape('M20.3 7.4a5 5 0 0 1-6.7 6L7.4 19.6a2 2 0 0 1-2.9-2.9l6.2-6.2a5 5 0 0 1 6-6.7l-3 3 .5 3.1 3.1.5z'),
  ticket:
    shape('M3.5 6.5h17v3.6a2 2 0 0 0 0 3.8v3.6h-17v-3.6a2 2 0 0 0 0-3.8z') +
    '<path d="M14.5 7.5v9" stroke-dasharray="1.4 2.6"/>',
  shield: shape('M12 3.2l7.5 2.8v5.5c0 4.6-3 7.8-7.5 9.3-4.5-1.5-7.5-4.7-7.5-9.3V6z'),
  grid: shape('M4 4h6.5v6.5H4zM13.5 4H20v6.5h-6.5zM4 13.5h6.5V20H4zM13.5 13.5H20V20h-6.5z'),
  chart: shape('M5.5 13h3v7.5h-3zM10.5 8.5h3v12h-3zM15.5 4.5h3v16h-3z') + line('M3 20.5h18'),
  userplus:
    disc(9.5, 8.3, 3.4) + shape('M3.3 19.5c.4-3.7 2.9-5.6 6.2-5.6s5.8 1.9 6.2 5.6z') + line('M18.8 7.2v6M15.8 10.2h6'),
  truck: shape('M2.8 6h11v10.5h-11zM13.8 10h4l3.4 3.2v3.3h-7.4z') + disc(7, 17.3, 2) + disc(17.2, 17.3, 2),
}

/** With them the signs of the frame itself, which markup can't ask for by name. */
const DRAWINGS = {
  ...ICONS,
  menu: line('M4 7h16M4 12h16M4 17h16'),
  conceal: `${ICONS.view}${line('M4 20L20 4')}`,
}

/**
 * The names that placeholders and `icon` accept. `menu` and `conceal` aren't among them, though
 * `drawing` takes both.
 */
export type IconName = keyof typeof ICONS

export interface IconOptions {
  /** Width and height in pixels. */
  size?: number
  /** Width of the lines. */
  stroke?: number
  /**
   * Further classes, put after the `i` that each drawing has.
   */
  cls?: string
  /** What the icon says to those who can't see it; without it the drawing is decoration. */
  title?: string
}

/**
 * `fill` sets `data-icd`, so a placeholder that is come across twice, as when it is moved within
 * the page, isn't drawn again.
 */
const PLACE = 'i[data-ic]:not([data-icd])'

/** What an icon-only control is called, where that isn't the icon's own name. */
const CONTROL_NAMES: Partial<Record<IconName, string>> = {
  settings: 'Actions',
  trash: 'Delete',
  doc: 'Open document',
  check: 'Confirm',
  ban: 'Void',
  mail: 'Email',
  phone: 'Call',
  camera: 'Add photo',
  clock: 'Time',
  calendar: 'Date',
  user: 'Profile',
  clipboard: 'Details',
}

/** The drawing as text, empty for a name that the registry lacks. In `html` templates use `drawing` or a placeholder. */
export function icon(name: string, options: IconOptions = {}): string {
  // The check comes first because `drawing` trusts its name: a missing one would put undefined
  // where the lines belong.
  return isIcon(name) ? drawing(name, options).text : ''
}

export function drawing(name: keyof typeof DRAWINGS, { size, stroke, cls, title }: IconOptions = {}): Markup {
  // The fragments are markup already. Without `safe` the template would escape them, as it does
  // with `title`.
  const lines = safe(DRAWINGS[name])
  // Attributes hold where the stylesheet is missing, as in a print window; else it decides, unless the caller does.
  const own = [size && `inline-size:${size}px;block-size:${size}px`, stroke && `stroke-width:${stroke}`]
  // A size of 40 and a stroke of 2 give "inline-size:40px;block-size:40px;stroke-width:2". With
  // neither the text is empty, and the template leaves the style attribute out.
  const style = own.filter(Boolean).join(';')
  // Without options the drawing is 18 pixels wide and high, with lines of 1.6. A title makes it an
  // image with that name for screen readers; otherwise `aria-hidden` keeps it from them.
  return html`<svg class="${cls ? `i ${cls}` : 'i'}" viewBox="0 0 24 24" width="${size ?? 18}" height="${size ?? 18}" fill="none" stroke="currentColor" stroke-width="${stroke ?? 1.6}" stroke-linecap="round" stroke-linejoin="miter"${style && html` style="${style}"`} ${title ? html`role="img" aria-label="${title}"` : html`aria-hidden="true"`}>${lines}</svg>`
}

/** Draws into every empty `<i data-ic=name>` under `root`. */
export function mountIcons(root: ParentNode = document): void {
  // The search covers what lies below `root` and not `root` itself, which is why the observer
  // tests an added node before it comes here.
  for (const place of root.querySelectorAll<HTMLElement>(PLACE)) fill(place)
}

/** Puts the drawings into markup for a window of its own, where nobody mounts them. */
export function iconize(markup: string | null | undefined): string {
  // Matches only a name in small letters without quotes, as the first attribute, with nothing
  // between the tags. The whole placeholder is replaced, so a class on it is lost. An unknown name
  // makes `icon` return an empty text, and the placeholder stays as it was.
  return (markup ?? '').replace(/<i data-ic=([a-z]+)(?: [^>]*)?><\/i>/g, (place, name) => icon(name) || place)
}

/** From now on every placeholder that any module puts into the page is drawn by itself. */
export function keepIconsDrawn(): void {
  // The observer reports only what is added after it starts, so placeholders that are there
  // already need this pass.
  mountIcons()
  new MutationObserver((changes) => {
    for (const node of changes.flatMap(({ addedNodes }) => [...addedNodes])) {
      // Skips text, and also the svg that `fill` has just put in: it is no HTMLElement, so drawing
      // an icon doesn't set off more drawing.
      if (!(node instanceof HTMLElement)) continue
      // An inserted tree is reported by its top node alone. That node may be a placeholder itself
      // or hold some further down.
      if (node.matches(PLACE)) fill(node)
      else mountIcons(node)
    }
  }).observe(document.body, { childList: true, subtree: true })
}

/** Copying a drawing takes a tenth of reading it from its text, and a busy day has a thousand. */
const drawn = new Map<IconName, Node>()

/**
 * Draws into one placeholder, replacing whatever it holds. An unknown name leaves it untouched and
 * unmarked, so a later pass over it looks again.
 */
function fill(place: HTMLElement): void {
  const name = place.dataset.ic ?? ''
  if (!isIcon(name)) return
  // A node can stand in one place only. Putting in the kept one itself would pull it out of the
  // icon before.
  if (drawn.has(name)) place.replaceChildren(drawn.get(name)!.cloneNode(true))
  else {
    place.innerHTML = drawing(name).text
    // The text starts with the svg tag, so the first child is the whole drawing. A copy is kept,
    // so later changes to the icon on the page don't spread to the next ones.
    drawn.set(name, place.firstChild!.cloneNode(true))
  }
  place.dataset.icd = '1'
  nameControl(place, name)
}

function isIcon(name: string): name is IconName {
  // With `in` instead, inherited names such as "toString" would pass as icons.
  return Object.hasOwn(ICONS, name)
}

/**
 * Names the nearest button or link around an icon, unless it has an `aria-label`, a `title` or
 * text of its own. The drawing adds no text, so it doesn't matter that it is in place already.
 */
function nameControl(place: Element, name: IconName): void {
  const control = place.closest('button, a')
  if (!control || control.hasAttribute('aria-label') || control.hasAttribute('title')) return
  if (control.textContent?.trim()) return
  // "trash" becomes "Delete" by the table; "refresh" isn't listed there and becomes "Refresh".
  control.setAttribute('aria-label', CONTROL_NAMES[name] ?? name[0]!.toUpperCase() + name.slice(1))
}

/**
 * These helpers have to stay function declarations: `ICONS` calls them further up while the module
 * loads, where a `const` would not be ready yet.
 */
function shape(path: string): string {
  return `<path d="${path}" fill="currentColor" fill-opacity=".16"/>`
}

/**
 * Has no fill of its own and inherits "none" from the svg, so even a closed path stays an outline.
 */
function line(path: string): string {
  return `<path d="${path}"/>`
}

/**
 * Tinted like `shape`, in the text colour at 16 percent; the outline comes from the stroke of the
 * svg.
 */
function disc(x: number, y: number, radius: number): string {
  return `<circle cx="${x}" cy="${y}" r="${radius}" fill="currentColor" fill-opacity=".16"/>`
}

function circle(x: number, y: number, radius: number): string {
  return `<circle cx="${x}" cy="${y}" r="${radius}"/>`
}
