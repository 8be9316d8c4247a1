import { asJpeg } from '../../core/picture'

export interface Picture {
  dataUrl: string
  mime: 'image/jpeg'
}

/** A photo as the AI service takes it. Fails when it can't be read. */
export async function aiPicture(file: Blob, longest: number): Promise<Picture> {
  return { dataUrl: await asJpeg(file, longest, 0.85), mime: 'image/jpeg' }
}
