import { hasGoodNumbers } from '../../core/number-fields'

/** Lets a price be typed over in its place. Answers the new one, or nothing when it stays. */
export function askPrice(button: HTMLElement, price: number): Promise<number | null> {
  const input = Object.assign(document.createElement('input'), {
    className: 'price',
    ariaLabel: 'Price',
    inputMode: 'decimal',
    value: String(price),
  })
  button.replaceWith(input)
  input.select()
  return new Promise((resolve) => {
    let isOver = false
    // Taking the field away makes it lose the focus, which would end it once more.
    const end = (isKept: boolean) => {
      if (isOver || (isKept && !hasGoodNumbers(input.parentElement!))) return
      isOver = true
      const typed = Number(input.value)
      const isNew = isKept && input.value.trim() !== '' && Number.isFinite(typed) && typed !== price
      input.replaceWith(button)
      resolve(isNew ? typed : null)
    }
    input.addEventListener('keydown', (event) => {
      if (event.key !== 'Enter' && event.key !== 'Escape') return
      event.preventDefault()
      end(event.key === 'Enter')
      button.focus({ preventScroll: true })
    })
    input.addEventListener('blur', () => end(true))
  })
}
