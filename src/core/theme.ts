/*
 * Keeps a light or dark choice in storage and on the root element's `data-theme`, which the
 * switch's icon and its click both read back. Without that attribute the device's preference
 * decides.
 */
import { draw, html } from './html'
import { forget, keep, recall } from './memory'
import { $ } from './page'

const KEY = 'wf-theme'
const root = document.documentElement
const SUN = html`<circle cx="12" cy="12" r="4"/><path d="M12 3v2M12 19v2M3 12h2M19 12h2M5.6 5.6L7 7M17 17l1.4 1.4M5.6 18.4L7 17M17 7l1.4-1.4"/>`
const MOON = html`<path d="M19.5 14.5A8 8 0 0 1 9.5 4.5a8 8 0 1 0 10 10z"/>`

/** "dark" or "light" is remembered on this device; anything else follows the device again. */
export function setTheme(choice: string | null | undefined): void {
  if (choice === 'dark' || choice === 'light') {
    keep(KEY, choice)
    root.dataset.theme = choice
  } else {
    forget(KEY)
    delete root.dataset.theme
  }
  paintSwitch()
}

export function installTheme(): void {
  const stored = recall(KEY)
  if (stored === 'dark' || stored === 'light') root.dataset.theme = stored
  // A second call still applies the stored theme, but adds neither another button nor another
  // listener.
  if ($('wf-theme-btn')) return
  const button = document.createElement('button')
  button.type = 'button'
  button.id = 'wf-theme-btn'
  button.className = 'wf-theme-btn no-print'
  button.title = 'Toggle light / dark'
  button.setAttribute('aria-label', 'Toggle light or dark theme')
  button.addEventListener('click', () => setTheme(currentTheme() === 'dark' ? 'light' : 'dark'))
  document.body.append(button)
  paintSwitch()
  // Matters while no choice is set: once `data-theme` is there, the device's change repaints the
  // same icon.
  matchMedia('(prefers-color-scheme: dark)').addEventListener('change', paintSwitch)
}

/** The switch shows what a press changes to. */
function paintSwitch(): void {
  const dark = currentTheme() === 'dark'
  draw(
    $('wf-theme-btn'),
    html`<svg class="i" viewBox="0 0 24 24" aria-hidden="true">${dark ? SUN : MOON}</svg><span class="pic">${dark ? '☀️' : '🌙'}</span>`,
  )
}

function currentTheme(): string {
  // `??` falls through only when the attribute is absent, which is why a reset deletes it instead
  // of emptying it.
  return root.dataset.theme ?? (matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'light')
}
