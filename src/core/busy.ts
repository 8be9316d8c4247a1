import { draw } from './html'
import { pictured } from './label'

/**
 * Shows that a button is at work until `work` has ended, however it ends. Its text stays readable, or says what
 * happens meanwhile; pressing it again does nothing.
 *
 *   button.addEventListener('click', () => busy(button, save, 'Saving…'))
 */
export async function busy<Result>(
  button: HTMLElement | null | undefined,
  work: () => Result | Promise<Result>,
  meanwhile?: string,
): Promise<Result | undefined> {
  if (!button) return work()
  if (isBusy(button)) return undefined
  button.setAttribute('aria-busy', 'true')
  try {
    return await (meanwhile ? saying(button, meanwhile, work) : work())
  } finally {
    button.removeAttribute('aria-busy')
  }
}

/** Lets a button that is at work already say what happens now, as after a question that came first. */
export async function saying<Result>(
  button: HTMLElement,
  meanwhile: string,
  work: () => Result | Promise<Result>,
): Promise<Result> {
  const label = [...button.childNodes]
  draw(button, pictured(meanwhile))
  const [shown] = button.childNodes
  try {
    return await work()
  } finally {
    // Unless it says something else by now. Its words may have been translated.
    if (button.firstChild === shown) button.replaceChildren(...label)
  }
}

export function isBusy(button: HTMLElement): boolean {
  return button.getAttribute('aria-busy') === 'true'
}
