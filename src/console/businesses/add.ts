/*
 * Lets somebody add a further business to their login. The dialog collects the entries, a server
 * function makes the business under the id that callNew supplies, and the page then leaves for the
 * new address. On failure the dialog stays open with the reason, ready for another try.
 */
import { busy } from '../../core/busy'
import { whyUnsaved } from '../../core/failure'
import { callFunction } from '../../core/functions'
import { html } from '../../core/html'
import { showModal } from '../../core/modal'
import { WF } from '../../core/namespace'
import { $, leaveFor, say } from '../../core/page'
import { callNew } from '../../core/save-new'
import { addressOf } from '../address'

/** Asks for the name and the work of a further business on the same login, makes it and opens it. */
export function askForBusiness(): void {
  // The id given to the dialog below is what this looks for, so a second press opens no second
  // dialog.
  if ($('add-business')) return
  const dialog = showModal(html`<form class="dlg" novalidate>
    <h2>Add another business</h2>
    <p class="note">A separate business on this same login — its own work type, customers and books. Switch between them anytime from the menu.</p>
    <div class="field"><label for="ab-name">Business name</label><input id="ab-name" autofocus placeholder="e.g. Harbour Street Cleaning" autocomplete="off"></div>
    <div class="field"><label for="ab-pack">Type of work</label><select id="ab-pack">${(WF._packNames?.() ?? []).map(
      ([code, label]) => html`<option value="${code}">${label}</option>`,
    )}</select></div>
    <p class="msg" role="status"></p>
    <footer><button type="button" class="btn quiet" data-cancel>Cancel</button><button class="btn">Create business</button></footer>
  </form>`)
  dialog.id = 'add-business'
  dialog.querySelector('form')!.addEventListener('submit', (event) => {
    event.preventDefault()
    // Cancel is a .btn as well, hence the exclusion: only the submitting button is shown as busy.
    const button = dialog.querySelector<HTMLElement>('footer .btn:not(.quiet)')
    busy(button, () => create(dialog.querySelector('.msg')!), 'Creating…')
  })
}

async function create(line: Element): Promise<void> {
  const name = $<HTMLInputElement>('ab-name')!
  const business_name = name.value.trim()
  name.toggleAttribute('aria-invalid', !business_name)
  // Spaces alone count as no name, and nothing is sent.
  if (!business_name) {
    say(line, 'Enter a business name.', 'err')
    return name.focus()
  }
  say(line, 'Setting up your new business…')
  const entered = { business_name, industry_pack: $<HTMLSelectElement>('ab-pack')!.value }
  const { error, id } = await callNew('profiles', entered, async (id) => {
    const { answer, failure } = await callFunction('owner-add-business', { ...entered, id })
    // The server's own reason comes first, then that of the failed call, then a general sentence.
    const message = answer?.error || failure || 'Could not create the business.'
    // Nothing but ok being true counts as made. An answer such as {} turns into an error with the
    // general sentence.
    return { data: answer, error: answer?.ok === true ? null : { message } }
  })
  // The errors built above carry no code and are shown word for word. One with a code goes through
  // whyUnsaved, which words it for the person.
  if (error) return say(line, error.code ? whyUnsaved('business', error) : error.message, 'err')
  say(line, 'Created ✓ Opening it…', 'ok')
  await leaveFor(addressOf(id))
  // Back by the browser's button: the page doesn't know the business yet.
  window.location.reload()
}
