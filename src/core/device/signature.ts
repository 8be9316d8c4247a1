import { drawWith } from './pen'

declare global {
  interface HTMLCanvasElement {
    /** On a signature pad: something has been written since it was last cleared. */
    _drawn?: boolean
  }
}

/** Makes a surface a place to sign with the finger. Its owner takes the picture from it once `_drawn` is set. */
export function attachSigPad(pad?: HTMLCanvasElement | null, clear?: HTMLElement | null): void {
  if (!pad) return
  const wipe = () => {
    const context = pad.getContext('2d')!
    // Paper, so that the signature can also be read on a dark page.
    context.fillStyle = '#fff'
    context.fillRect(0, 0, pad.width, pad.height)
    pad._drawn = false
  }
  pad.classList.add('sig-pad')
  const shown = Math.round(pad.getBoundingClientRect().width)
  pad.width = shown ? Math.max(240, shown) : 300
  pad.height = 130
  wipe()
  drawWith(pad, {
    color: '#0d1b2a',
    width: 2.5,
    onDraw: () => {
      pad._drawn = true
    },
  })
  if (clear) clear.onclick = wipe
}
