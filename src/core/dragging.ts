import { inFront } from './front'

/** Pixels that a mouse moves before it drags, and that a finger may tremble while it takes hold. */
const SLACK = 6
/** How long a finger rests on a thing to take hold of it. Until then it scrolls the page. */
const HOLD = 300
/** Near the edges of the window the page moves along; below what has `data-still`, while that stays in sight. */
const EDGE = 72
const STEP = 14

/**
 * Lets people drag what has `data-drag`, the name that it is carried under, onto whatever has `data-drop`: with the mouse, or
 * with a finger that rests on it first. A dialog has to offer the same to those who do neither.
 */
export function letDrag(area: HTMLElement, drop: (dragged: HTMLElement, onto: HTMLElement) => unknown): void {
  let carrying = false

  area.addEventListener('pointerdown', (event) => {
    const target = event.target as Element
    const thing = target.closest<HTMLElement>('[data-drag]')
    const control = target.closest('a, button, select, input, textarea')
    if (!thing || carrying || event.button !== 0 || (control && !thing.matches('button'))) return
    const begun = { x: event.clientX, y: event.clientY }
    const byFinger = event.pointerType !== 'mouse'
    const pressed = new AbortController()
    const { signal } = pressed
    let at = begun
    let ghost: HTMLElement | undefined
    let onto: HTMLElement | null = null

    const begin = () => {
      carrying = true
      // It may be let go outside the window.
      area.setPointerCapture(event.pointerId)
      getSelection()?.removeAllRanges()
      document.documentElement.classList.add('dragging')
      thing.dataset.carried = ''
      ghost = document.createElement('div')
      ghost.className = 'carried'
      ghost.textContent = thing.dataset.drag!
      inFront().append(ghost)
      navigator.vibrate?.(15)
      follow()
    }
    /** Goes on while the pointer rests, because the page may move under it. */
    const follow = () => {
      if (!carrying || !ghost) return
      ghost.style.translate = `${at.x + 12}px ${at.y + 12}px`
      const still = area.querySelector('[data-still]')?.getBoundingClientRect()
      const top = still && still.top < EDGE ? still.bottom : 0
      if (at.y >= top && at.y < top + EDGE) scrollBy(0, -STEP)
      else if (at.y > innerHeight - EDGE) scrollBy(0, STEP)
      const below = document.elementFromPoint(at.x, at.y)?.closest<HTMLElement>('[data-drop]') ?? null
      if (below !== onto) {
        onto?.removeAttribute('data-over')
        onto = below && area.contains(below) ? below : null
        onto?.setAttribute('data-over', '')
      }
      requestAnimationFrame(follow)
    }
    const end = () => {
      pressed.abort()
      clearTimeout(hold)
      if (!carrying) return
      carrying = false
      ghost?.remove()
      onto?.removeAttribute('data-over')
      thing.removeAttribute('data-carried')
      document.documentElement.classList.remove('dragging')
      // Letting go is no press on what lies there.
      const swallow = (click: Event) => click.stopPropagation()
      addEventListener('click', swallow, { capture: true, once: true })
      setTimeout(() => removeEventListener('click', swallow, { capture: true }), 50)
    }
    const hold = byFinger ? setTimeout(begin, HOLD) : undefined

    const move = ({ clientX: x, clientY: y }: PointerEvent) => {
      at = { x, y }
      if (carrying || Math.hypot(x - begun.x, y - begun.y) < SLACK) return
      if (byFinger) end()
      else begin()
    }
    const letGo = () => {
      const target = carrying ? onto : null
      end()
      if (target) drop(thing, target)
    }
    addEventListener('pointermove', move, { signal })
    addEventListener('pointerup', letGo, { signal })
    addEventListener('pointercancel', end, { signal })
    addEventListener('keydown', ({ key }) => key === 'Escape' && end(), { signal })
  })
  // The browser would scroll, open a menu or drag by itself.
  area.addEventListener('touchmove', (event) => carrying && event.preventDefault(), { passive: false })
  area.addEventListener('contextmenu', (event) => carrying && event.preventDefault())
  area.addEventListener('dragstart', (event) => event.preventDefault())
}
