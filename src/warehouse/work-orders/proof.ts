/*
 * Fills the place beside an order's lines with its photos and the customer's signature. The place
 * is emptied first, then the row is read, its pictures are turned into addresses, and the markup
 * is built from both. A failed read ends as a message in the same place. Since the user may move
 * on meanwhile, drawing comes last and depends on `isOpen`.
 */
import { changedSinceSigned } from '../../business/changed-since'
import { supa } from '../../core/client'
import { openPhoto, photoUrl } from '../../core/device/photos'
import { explain } from '../../core/failure'
import { fmtDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { $ } from '../../core/page'
import type { Database } from '../../core/tables'

/** What shows that extra work was done, and that the customer wanted it. Too heavy for lists. */
export type Proof = Pick<
  Database['public']['Tables']['work_orders']['Row'],
  | 'photo'
  | 'photo_path'
  | 'photo_after'
  | 'photos'
  | 'client_signature'
  | 'client_name'
  | 'client_signed_at'
  | 'client_read'
  | 'customer_id'
  | 'customer_name'
  | 'line_items'
>

export async function readProof(order: string): Promise<Proof | null> {
  const { data, error } = await supa
    .from('work_orders')
    .select(
      'photo, photo_path, photo_after, photos, client_signature, client_name, client_signed_at, client_read, customer_id, customer_name, line_items',
    )
    .eq('id', order)
    .maybeSingle()
  // The client reports a failed query in `error` instead of rejecting. Thrown here, it reaches the
  // second handler in `showProof`, while an order that isn't found gives null and no message.
  if (error) throw new Error(error.message)
  return data
}

/** Shows it beside the lines, once it is there. `isOpen` says whether anybody still looks at this order. */
export async function showProof(order: string, isOpen: () => boolean): Promise<void> {
  const place = $('wo-q-proof')
  draw(place, html``)
  const shown = await readProof(order).then(
    async (proof) => proof && markup(proof, await addresses(proof)),
    ({ message }: Error) =>
      html`<p class="msg err">Its photos and signature could not be loaded: ${explain(message)}</p>`,
  )
  // Without this check, a slow answer for an order already left would replace the proof of the one
  // opened after it.
  if (isOpen()) draw(place, html`${shown}`)
}

export const enlarge = (_id: string, _data: unknown, control: HTMLElement) =>
  openPhoto(control.querySelector('img')!.src, 'Photo of the work')

/** Phones that lost the signal put the picture itself where others put its path. */
async function addresses({ photo, photo_path, photo_after, photos }: Proof): Promise<string[]> {
  // With photo 'a.jpg', two nulls and photos ['b.jpg', 'c.jpg'] this gives a, b, c in that order.
  // Nulls and empty strings drop out, duplicates stay.
  const held = [photo, photo_path, photo_after, photos].flat(2).filter((one): one is string => Boolean(one))
  // 'x/1.jpg' becomes 'project-docs:x/1.jpg'. What already begins with 'data:' or 'project-docs:'
  // is passed on unchanged.
  const stored = (path: string) => (/^(data|project-docs):/.test(path) ? path : `project-docs:${path}`)
  return (await Promise.all(held.map((one) => photoUrl(stored(one))))).filter(Boolean)
}

function markup(proof: Proof, photos: string[]): Markup {
  const { client_signature, client_name, client_signed_at } = proof
  // The signature decides about the whole figure: without it, neither name nor date is shown, even
  // if the row has them.
  return html`${
    photos.length > 0 &&
    html`<div class="gallery">${photos.map(
      (address) =>
        html`<button type="button" data-do="photo" title="View full size"><img src="${address}" alt="Photo of the work" width="90" height="90"></button>`,
    )}</div>`
  }${
    client_signature &&
    html`<figure class="slip"><img src="${client_signature}" alt="Signature">
      <figcaption>Approved on site by ${client_name || 'the customer'}${client_signed_at && ` · ${fmtDate(client_signed_at)}`}</figcaption>${changedSinceSigned(proof)}</figure>`
  }`
}
