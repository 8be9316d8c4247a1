import { photoUrl } from '../../core/device/photos'
import { html, type Markup } from '../../core/html'

type Photo = readonly [reference: string | null | undefined, caption: string]

/** Photos side by side, also in a mail, where no stylesheet follows. Those that can't be had are left out. */
export async function photosOf(photos: Photo[], seconds?: number): Promise<Markup[]> {
  const found = photos.map(async ([reference, caption]) => [await photoUrl(reference, seconds), caption] as const)
  return (await Promise.all(found)).flatMap(([address, caption]) =>
    address
      ? html`<span style="display:inline-block;max-width:48%;margin:0 12px 12px 0;vertical-align:top"><img src="${address}" alt="${caption}" style="max-width:100%;max-height:240px"><br><span class="muted">${caption}</span></span>`
      : [],
  )
}
