import { attachSigPad } from '../../core/device/signature'
import { html } from '../../core/html'

/** Who answers: the name that they type, and their signature as a picture. */
export interface Signed {
  p_name: string
  p_signature: string | null
}

export const signingFields = html`<div class="field"><label for="signer">Name</label>
    <input type="text" id="signer" placeholder="Your name (optional)" autocomplete="name" maxlength="200"></div>
  <div class="field"><span class="label" id="sign-label">Signature <small>(optional — sign with your finger)</small></span>
    <canvas class="sig-pad" role="img" aria-labelledby="sign-label"></canvas>
    <button type="button" class="btn-pay sign-clear">Clear</button></div>`

/** Makes the fields within ready to be signed in. */
export function prepareSigning(place: ParentNode): void {
  attachSigPad(place.querySelector('canvas'), place.querySelector<HTMLElement>('.sign-clear'))
}

export function readSigned(place: ParentNode): Signed {
  const pad = place.querySelector('canvas')
  return {
    p_name: place.querySelector<HTMLInputElement>('#signer')?.value ?? '',
    p_signature: pad?._drawn ? pad.toDataURL('image/png') : null,
  }
}
