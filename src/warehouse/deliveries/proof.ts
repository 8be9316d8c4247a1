/*
 * Asks for the proof of a delivery in a dialog and shows it again later. What a run requires
 * decides whether a photo, a signature, both or neither is asked for; a note is always possible.
 * The photo is read as soon as it is chosen, the signature is taken from the canvas on saving, and
 * both go to the store in one call that marks the run delivered. The caller gets a promise that
 * settles when the dialog is done with, not when a single attempt fails.
 */
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { drawWith } from '../../core/device/pen'
import { explain } from '../../core/failure'
import { html } from '../../core/html'
import { pictured } from '../../core/label'
import { showModal } from '../../core/modal'
import { say } from '../../core/page'
import { asJpeg } from '../../core/picture'
import type { Delivery } from './delivery'

interface Options {
  /** What the place to sign is called. */
  signature?: string
  /** What a run asks for that doesn't say it. */
  usual?: string
}

/** Asks for what proves that a run has arrived, and stores it. True once that is done, false when it was called off. */
export function proofCapture(
  { id, ref, proof_required }: Pick<Delivery, 'id' | 'ref' | 'proof_required'>,
  { signature = 'Signature', usual = 'none' }: Options = {},
): Promise<boolean> {
  // The run's own demand comes first. With null there, usual decides, and its default 'none'
  // matches neither line below, so just the note is left.
  const asked = proof_required || usual
  const asksPhoto = asked === 'photo' || asked === 'both'
  const asksSignature = asked === 'signature' || asked === 'both'
  const dialog = showModal(html`<section class="dlg proof">
    <h2>${pictured(`✅ Confirm delivery — ${ref}`)}</h2>
    ${
      asksPhoto &&
      html`<div class="field"><label for="proof-photo">Delivery photo</label>
        <input type="file" id="proof-photo" accept="image/*" capture="environment"><img alt="Delivery photo" hidden></div>`
    }
    ${
      asksSignature &&
      html`<div class="field"><b>${signature}</b>
        <canvas class="sig-pad" width="400" height="150" role="img" aria-label="${signature}"></canvas>
        <button type="button" class="mini" data-clear>Clear</button></div>`
    }
    <div class="field"><label for="proof-note">Note (optional)</label>
      <input id="proof-note" placeholder="Left with… / received by…" autocomplete="off"></div>
    <footer><p class="msg" role="status"></p>
      <button type="button" class="btn quiet" data-cancel>Cancel</button>
      <button type="button" class="btn" data-save>Confirm delivered</button></footer>
  </section>`)
  // A slip of the finger beside it doesn't cost the customer's signature.
  dialog.setAttribute('closedby', 'closerequest')
  const message = dialog.querySelector('.msg')
  const refuse = (text: string) => say(message, text, 'err')

  // Holds the reading itself and not its result, so confirm can wait for a picture that is still
  // being worked on. Empty text stands for no picture.
  let photo = Promise.resolve('')
  const file = dialog.querySelector<HTMLInputElement>('#proof-photo')
  file?.addEventListener('change', async () => {
    say(message)
    const chosen = file.files?.[0]
    // A file that can't be read ends as empty text, the same as no file; chosen tells the two
    // apart for the message below.
    const reading = chosen ? asJpeg(chosen, 1000, 0.8).catch(() => '') : Promise.resolve('')
    photo = reading
    const picture = await reading
    // Another file was chosen meanwhile. Without this line a slow first picture could replace the
    // preview of the second, though the second is the one that gets sent.
    if (photo !== reading) return
    // Relies on the image standing directly behind the input in the markup above.
    const preview = file.nextElementSibling as HTMLImageElement
    preview.hidden = !picture
    if (picture) preview.src = picture
    else if (chosen) refuse("That picture couldn't be read. Take it again.")
  })

  const pad = dialog.querySelector('canvas')
  // A canvas doesn't tell whether somebody drew on it, so this is kept beside it: set by drawing,
  // taken back by Clear.
  let signed = false
  if (pad) {
    const onDraw = () => {
      signed = true
    }
    drawWith(pad, { color: '#0d1b2a', width: 2.2, onDraw })
    dialog.querySelector('[data-clear]')!.addEventListener('click', () => {
      // Pixels and flag go together. With the flag left on, an emptied pad would be sent as a
      // signature.
      pad.getContext('2d')!.clearRect(0, 0, pad.width, pad.height)
      signed = false
    })
  }

  return new Promise((resolve) => {
    const cancel = dialog.querySelector<HTMLButtonElement>('[data-cancel]')!
    const save = dialog.querySelector<HTMLButtonElement>('[data-save]')!
    const confirm = async () => {
      // Pressing save right after choosing a photo waits here for it instead of complaining that
      // there is none.
      const picture = await photo
      if (asksPhoto && !picture) return refuse('A delivery photo is required.')
      if (asksSignature && !signed) return refuse('A signature is required.')
      say(message, 'Saving…')
      // The button can't call the dialog off while the store may already be marking the run as
      // delivered.
      cancel.disabled = true
      const { error } = await supa.rpc('mark_delivered', {
        p_id: id,
        p_photo: picture || null,
        p_signature: signed ? pad!.toDataURL('image/png') : null,
        p_note: dialog.querySelector<HTMLInputElement>('#proof-note')!.value.trim() || null,
      })
      cancel.disabled = false
      // The dialog stays open with photo, signature and note, so another press can try again.
      if (error) return refuse(`Couldn't save: ${explain(error.message)}`)
      // Has to come before close: closing resolves with false, and a promise keeps the first value
      // it gets.
      resolve(true)
      dialog.close()
    }
    save.addEventListener('click', () => busy(save, confirm))
    // Covers the ways of leaving without saving. After a save it has no effect any more.
    dialog.addEventListener('close', () => resolve(false))
  })
}

/** Shows what proved that a run has arrived. */
export async function showProof(id: string): Promise<void> {
  const { data, error } = await supa.rpc('delivery_proof', { p_id: id })
  if (error) throw new Error(error.message)
  // No data at all is treated like a proof without photo and signature, and the dialog then says
  // that none was captured.
  const { photo, signature } = (data ?? {}) as { photo?: string | null; signature?: string | null }
  showModal(html`<section class="dlg proof">
    <h2>Proof of delivery</h2>
    ${photo && html`<h3>Photo</h3><img src="${photo}" alt="Delivery photo">`}
    ${signature && html`<h3>Signature</h3><img class="sig-pad" src="${signature}" alt="Signature">`}
    ${!photo && !signature && html`<p>No proof captured.</p>`}
    <footer><button type="button" class="btn" data-cancel>Close</button></footer>
  </section>`)
}
