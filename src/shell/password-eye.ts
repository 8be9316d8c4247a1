import { draw } from '../core/html'
import { drawing } from './icons'

/** Lets people see the password they type, on every password field that the page has now or gets later. */
export function keepPasswordEyes(): void {
  attachEyes(document.body)
  new MutationObserver((changes) => {
    for (const { addedNodes } of changes) for (const node of addedNodes) if (node instanceof Element) attachEyes(node)
  }).observe(document.body, { childList: true, subtree: true })
}

function attachEyes(root: Element): void {
  const fields = root.matches('input') ? [root] : root.querySelectorAll('input')
  for (const field of fields as Iterable<HTMLInputElement>) {
    if (field.type !== 'password' || field.dataset.eye) continue
    field.dataset.eye = '1'
    addEye(field)
  }
}

function addEye(field: HTMLInputElement): void {
  const eye = document.createElement('button')
  eye.type = 'button'
  eye.className = 'eye'
  // In a grid, as every `.field` is, the eye stands in the field's own row, whatever is above and below.
  const row = [...field.parentElement!.children].indexOf(field) + 1
  eye.style.gridRow = `${row} / ${row + 1}`
  const tell = () => {
    const shown = field.type === 'text'
    eye.title = shown ? 'Hide password' : 'Show password'
    eye.setAttribute('aria-label', eye.title)
    draw(eye, drawing(shown ? 'conceal' : 'view', { size: 20 }))
  }
  eye.addEventListener('click', () => {
    field.type = field.type === 'password' ? 'text' : 'password'
    tell()
    field.focus({ preventScroll: true })
  })
  tell()
  field.after(eye)
}
