import { photoUrl } from '../../core/device/photos'
import { fmtDate, fmtTime } from '../../core/format'
import { html, type Markup } from '../../core/html'

const ONE_HOUR = 3600
/** Who gets a visit's photos by mail may look at them weeks later. */
const THREE_MONTHS = 90 * 24 * ONE_HOUR

export const moment = (at: string | null | undefined) => at && `${fmtDate(at)}, ${fmtTime(at)}`

/** How long somebody was there; nothing while one end isn't known. */
export function timeBetween(
  start: string | null | undefined,
  end: string | null | undefined,
  [hour, minute] = ['h', 'm'],
): string {
  if (!start || !end) return ''
  const minutes = Math.max(0, Math.round((Date.parse(end) - Date.parse(start)) / 60_000))
  const rest = `${minutes % 60}${minute}`
  return minutes < 60 ? rest : `${Math.floor(minutes / 60)}${hour} ${rest}`
}

type Photo = readonly [reference: string | null | undefined, caption: string]

/** Photos side by side, also in a mail, where no stylesheet follows. Those that can't be had are left out. */
export async function photosOf(photos: Photo[], { mailed = false } = {}): Promise<Markup[]> {
  const found = photos.map(async ([reference, caption]) => {
    const address = await photoUrl(reference, mailed ? THREE_MONTHS : ONE_HOUR)
    return address
      ? [
          html`<span style="display:inline-block;max-width:48%;margin:0 12px 12px 0;vertical-align:top"><img src="${address}" alt="${caption}" style="max-width:100%;max-height:240px"><br><span class="muted">${caption}</span></span>`,
        ]
      : []
  })
  return (await Promise.all(found)).flat()
}
