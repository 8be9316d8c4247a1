import { loadPicture } from '../core/picture'

const LARGEST_LOGO = 3 * 1024 * 1024

/** Throws to say why a file is no logo: one that browsers can't show would be missing wherever the brand stands. */
export async function checkLogo(logo: File): Promise<void> {
  if (logo.size > LARGEST_LOGO) throw new Error('Logo must be under 3MB.')
  const address = URL.createObjectURL(logo)
  try {
    await loadPicture(address)
  } catch {
    throw new Error("This file can't be shown as a picture. Choose a PNG, JPEG or SVG.")
  } finally {
    URL.revokeObjectURL(address)
  }
}
