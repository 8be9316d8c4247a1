import { html } from '../core/html'
import { pictured } from '../core/label'
import { closeOverlay, showOverlay } from './ai/overlay'

const METHODS = ['E-transfer', 'Cash', 'Cheque', 'Direct deposit', 'Credit card', 'Debit', 'PayPal', 'Other']

/** Asks how a payment was made. Resolves with null when the person cancels. */
export function askMethod(usual?: string | null): Promise<string | null> {
  const chosen = usual || METHODS[0]!
  const choices = METHODS.includes(chosen) ? METHODS : [chosen, ...METHODS]
  return new Promise((resolve) => {
    let overlay: HTMLElement
    try {
      overlay = showOverlay(html`<section class="dlg">
        <h2>${pictured('💳 Record payment')}</h2>
        <p class="note">How was this payment made?</p>
        <div class="field"><label for="pay-method">Payment method</label>
          <select id="pay-method">${choices.map(
            (method) => html`<option${method === chosen && html` selected`}>${method}</option>`,
          )}</select></div>
        <footer><button type="button" class="btn quiet" data-cancel>Cancel</button>
          <button type="button" class="btn" data-save>Save payment</button></footer>
      </section>`)
    } catch {
      resolve(chosen)
      return
    }
    overlay.onclick = (event) => {
      const target = event.target as Element
      const save = target.closest('[data-save]')
      if (!save && target !== overlay && !target.closest('[data-cancel]')) return
      const method = overlay.querySelector('select')?.value
      overlay.onclick = null
      closeOverlay()
      resolve(save ? method || 'Other' : null)
    }
  })
}
