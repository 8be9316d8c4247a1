import { draw, type Markup } from '../../core/html'

const drawn = new WeakMap<Element, string>()

/**
 * Draws into an element unless it shows just that already, so that nothing moves under a finger and no photo is fetched
 * twice. Answers whether it has drawn.
 */
export function drawChanged(element: Element, markup: Markup): boolean {
  if (drawn.get(element) === markup.text) return false
  drawn.set(element, markup.text)
  draw(element, markup)
  return true
}
