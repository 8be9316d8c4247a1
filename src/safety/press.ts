import { $ } from '../core/page'

/** A button that stands in the page's markup can be pressed once its code is there. */
export function answerPress(id: string, act: () => unknown): void {
  const button = $<HTMLButtonElement>(id)!
  button.disabled = false
  button.addEventListener('click', () => void act())
}
