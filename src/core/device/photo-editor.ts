/*
 * Lays a photo on a canvas inside a modal, lets the person draw over it and answers with a string:
 * a JPEG of the marked canvas, or the photo as it came in. The canvas has the picture's own pixel
 * size, so marking doesn't shrink it. An empty string, a picture that won't load and a canvas that
 * can't be exported all lead back to the incoming string.
 */
import { html } from '../html'
import { showModal } from '../modal'
import { loadPicture } from '../picture'
import { drawWith } from './pen'

/** Lets somebody circle the issue on a photo. It ends with one of its two ways out and never by accident. */
export async function openPhotoMarkup(photo: string): Promise<string> {
  if (!photo) return photo
  const picture = await loadPicture(photo).catch(() => null)
  if (!picture) return photo
  const editor = showModal(html`<section class="photo-editor">
    <h2>Draw on the photo (optional) — circle or arrow the issue</h2>
    <div class="photo-frame"><canvas width="${picture.naturalWidth}" height="${picture.naturalHeight}"></canvas></div>
    <footer class="acts">
      <button type="button" class="btn quiet" value="clear"><i data-ic="refresh"></i><span class="pic">↺ </span>Clear</button>
      <button type="button" class="btn quiet" value="original">Use original</button>
      <button type="button" class="btn" value="marked"><i data-ic="check"></i><span class="pic">✓ </span>Use this photo</button>
    </footer>
  </section>`)
  const surface = editor.querySelector('canvas')!
  const repaint = () => surface.getContext('2d')!.drawImage(picture, 0, 0)
  repaint()
  drawWith(surface, { color: '#ff2d2d', width: penWidth(surface.width) })
  return new Promise((resolve) => {
    editor.addEventListener('click', ({ target }) => {
      const choice = (target as Element).closest('button')?.value
      if (choice === 'clear') repaint()
      if (choice !== 'original' && choice !== 'marked') return
      editor.close()
      resolve(choice === 'marked' ? exported(surface, photo) : photo)
    })
  })
}

function penWidth(photoWidth: number): number {
  // Measured in the photo's own pixels: 1100 wide gives 6 (1100 / 170 = 6.47), and up to 764 wide
  // the minimum of 4 holds.
  return Math.max(4, Math.round(photoWidth / 170))
}

function exported(surface: HTMLCanvasElement, photo: string): string {
  try {
    // Browsers throw here when the picture came from another origin that didn't allow its use.
    return surface.toDataURL('image/jpeg', 0.75)
  } catch {
    return photo
  }
}
