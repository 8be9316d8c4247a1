export interface Pen {
  color: string
  width: number
  /** Called with every piece of a line that is drawn. */
  onDraw?: () => void
}

/** Lets people draw on a surface with a finger, a pen or the mouse. Called again, it replaces the earlier pen. */
export function drawWith(surface: HTMLCanvasElement, { color, width, onDraw }: Pen): void {
  const context = surface.getContext('2d')!
  let last: [number, number] | null = null
  const end = () => {
    last = null
  }
  surface.style.touchAction = 'none'
  surface.onpointerdown = (event) => {
    if (event.button !== 0) return
    event.preventDefault()
    surface.setPointerCapture(event.pointerId)
    last = placeOn(surface, event)
  }
  surface.onpointermove = (event) => {
    if (!last) return
    const place = placeOn(surface, event)
    Object.assign(context, { strokeStyle: color, lineWidth: width, lineCap: 'round', lineJoin: 'round' })
    context.beginPath()
    context.moveTo(...last)
    context.lineTo(...place)
    context.stroke()
    last = place
    onDraw?.()
  }
  surface.onpointerup = surface.onpointercancel = surface.onpointerleave = end
}

/** Where the pointer is on the surface's own grid, which may be finer than what is shown. */
function placeOn(surface: HTMLCanvasElement, event: PointerEvent): [number, number] {
  const shown = surface.getBoundingClientRect()
  return [
    ((event.clientX - shown.left) * surface.width) / shown.width,
    ((event.clientY - shown.top) * surface.height) / shown.height,
  ]
}
