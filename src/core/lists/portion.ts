import { fmtCount } from '../format'
import { makeButton } from '../label'

/**
 * Laying out ten thousand rows takes a browser seconds, so a list shows this many and more as they are scrolled to. One of
 * high rows says in `data-portion` how many do.
 */
const PORTION = 200
const portionOf = ({ dataset }: HTMLElement) => Number(dataset.portion) || PORTION

interface Portion {
  size: number
  more: HTMLButtonElement
}

const portions = new WeakMap<HTMLElement, Portion>()

export function isShown(row: Element): boolean {
  return !row.matches('[data-chiphide], [data-searchhide]')
}

/** Shows the first rows that the filters leave, and tells the list so; `fresh` begins again at the top. */
export function showPortion(body: HTMLElement, fresh = false): void {
  const portion = portions.get(body) ?? makePortion(body)
  if (fresh) portion.size = portionOf(body)
  let left = portion.size
  let waiting = 0
  for (const row of body.children) {
    const counted = isShown(row) && !row.hasAttribute('data-nohit')
    const later = counted && left === 0
    if (row.hasAttribute('data-later') !== later) row.toggleAttribute('data-later', later)
    if (later) waiting++
    else if (counted) left--
  }
  portion.more.hidden = waiting === 0
  portion.more.textContent = `Show more (${fmtCount(waiting)} left)`
  body.dispatchEvent(new Event('narrowed'))
}

function makePortion(body: HTMLElement): Portion {
  const more = makeButton('', 'btn bare full no-print')
  const portion = { size: portionOf(body), more }
  const grow = () => {
    portion.size += portionOf(body)
    showPortion(body)
  }
  more.addEventListener('click', grow)
  body.closest('table')!.after(more)
  new IntersectionObserver((places) => places.at(-1)!.isIntersecting && grow(), { rootMargin: '800px' }).observe(more)
  portions.set(body, portion)
  return portion
}
