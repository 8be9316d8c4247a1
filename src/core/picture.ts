export const UNREADABLE = "That photo can't be read. Take another one."

/** A file as a data address, to show it or to send it inside a record. */
export function dataAddress(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(file)
  })
}

export async function loadPicture(address: string): Promise<HTMLImageElement> {
  const picture = new Image()
  picture.src = address
  await picture.decode()
  return picture
}

/** A picture as a JPEG whose longer side has at most `longest` pixels. Fails when the file is none. */
export async function asJpeg(file: Blob, longest: number, quality: number): Promise<string> {
  const picture = await loadPicture(await dataAddress(file))
  const { naturalWidth, naturalHeight } = picture
  const scale = Math.min(1, longest / Math.max(naturalWidth, naturalHeight))
  const surface = document.createElement('canvas')
  surface.width = Math.max(1, Math.round(naturalWidth * scale))
  surface.height = Math.max(1, Math.round(naturalHeight * scale))
  const context = surface.getContext('2d')!
  // What is transparent would turn black.
  context.fillStyle = '#fff'
  context.fillRect(0, 0, surface.width, surface.height)
  context.drawImage(picture, 0, 0, surface.width, surface.height)
  return surface.toDataURL('image/jpeg', quality)
}
