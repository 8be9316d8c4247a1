import { busy } from '../core/busy'
import { html, type Markup } from '../core/html'
import { showModal } from '../core/modal'
import { say } from '../core/page'

interface Question {
  question: string
  /** What happens next, as a verb. */
  verb: string
  danger?: boolean
  /** What the customer enters along with their answer. */
  fields?: Markup
  /** Records the answer before the question goes. It says what went wrong, or nothing: what was entered stays until then. */
  record(dialog: HTMLDialogElement): Promise<string | undefined>
}

/** Asks a customer before something that only the business could undo. */
export function ask({ question, verb, danger, fields, record }: Question): HTMLDialogElement {
  const dialog = showModal(html`<section class="dlg">
    <h2>${question}</h2>
    ${fields}
    <footer><p class="msg" role="alert"></p><button type="button" class="btn quiet" data-cancel>Cancel</button><button type="button" class="btn ${danger && 'danger sure'}" data-sure>${verb}</button></footer>
  </section>`)
  const line = dialog.querySelector('.msg')
  const cancel = dialog.querySelector<HTMLButtonElement>('[data-cancel]')!
  const sure = dialog.querySelector<HTMLButtonElement>('[data-sure]')!
  const answer = async () => {
    say(line)
    cancel.disabled = true
    const fault = await record(dialog)
    cancel.disabled = false
    if (fault) say(line, fault, 'err')
    else dialog.close()
  }
  sure.addEventListener('click', () => busy(sure, answer, 'Saving…'))
  return dialog
}
