import { $ } from '../../core/page'

/**
 * Keeps the stop that people look at where it is while the board is drawn anew: the browser measures the cards above it
 * only once they are seen.
 */
export function keepInSight(draw: () => void): void {
  if (window.scrollY === 0) {
    draw()
    return
  }
  const seen = stops().find((stop) => stop.getBoundingClientRect().top >= 0)
  const top = seen?.getBoundingClientRect().top
  draw()
  const same = seen && stops().find(({ dataset }) => dataset.id === seen.dataset.id)
  if (same) window.scrollBy({ top: same.getBoundingClientRect().top - top!, behavior: 'instant' })
}

const stops = () => [...$('sched-main')!.querySelectorAll<HTMLElement>('.stop')]
