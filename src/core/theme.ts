import { $ } from './page'

const KEY = 'wf-theme'
const root = document.documentElement

/** "dark" or "light" is remembered on this device; anything else follows the device again. */
export function setTheme(choice: string | null | undefined): void {
  if (choice === 'dark' || choice === 'light') {
    localStorage.setItem(KEY, choice)
    root.dataset.theme = choice
  } else {
    localStorage.removeItem(KEY)
    delete root.dataset.theme
  }
}

export function installTheme(): void {
  const stored = localStorage.getItem(KEY)
  if (stored === 'dark' || stored === 'light') root.dataset.theme = stored
  if ($('wf-theme-btn')) return
  const button = document.createElement('button')
  button.type = 'button'
  button.id = 'wf-theme-btn'
  button.className = 'wf-theme-btn no-print'
  button.title = 'Toggle light / dark'
  button.setAttribute('aria-label', 'Toggle light or dark theme')
  const paint = () => (button.textContent = currentTheme() === 'dark' ? '☀️' : '🌙')
  button.addEventListener('click', () => {
    setTheme(currentTheme() === 'dark' ? 'light' : 'dark')
    paint()
  })
  matchMedia('(prefers-color-scheme: dark)').addEventListener('change', paint)
  paint()
  document.body.append(button)
}

function currentTheme(): string {
  return root.dataset.theme ?? (matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'light')
}
