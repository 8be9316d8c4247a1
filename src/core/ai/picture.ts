export interface Picture {
  dataUrl: string
  mime: 'image/jpeg'
}

/** A photo as a JPEG whose longer side has at most `longest` pixels. Fails when it can't be read. */
export async function aiPicture(file: Blob, longest: number): Promise<Picture> {
  const picture = await createImageBitmap(file)
  const scale = Math.min(1, longest / Math.max(picture.width, picture.height))
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(picture.width * scale))
  canvas.height = Math.max(1, Math.round(picture.height * scale))
  canvas.getContext('2d')!.drawImage(picture, 0, 0, canvas.width, canvas.height)
  picture.close()
  return { dataUrl: canvas.toDataURL('image/jpeg', 0.85), mime: 'image/jpeg' }
}
