import { busy } from './busy'
import { explain } from './failure'
import { enteredIn, type Field, fieldMarkup, mountHelpers, wirePhoto } from './fields'
import { alsoKept } from './half-done'
import { html } from './html'
import { pictured } from './label'
import { forget, keep, recallData } from './memory'
import { showModal } from './modal'
import { hasGoodNumbers } from './number-fields'
import { say } from './page'

export type { Field }

type Fault = string | null | undefined | false

export interface DialogOptions {
  /** A question names what it asks about: "Delete invoice INV-204 for Osei Dental?" */
  title?: string
  note?: string
  fields?: Field[]
  /** What happens next, as a verb: "Delete invoice". */
  okText?: string
  cancelText?: string
  /** What goes by this doesn't come back: the button is red. */
  danger?: boolean
  /** Says what is wrong with the values, or nothing. */
  validate?: (values: Record<string, any>) => Fault
  /** Does the work before the dialog closes. It says what went wrong, or nothing: what was typed stays there until then. */
  save?: (values: Record<string, any>) => Promise<Fault>
  /**
   * Where the device keeps what is typed until it is saved: a phone may end the page in a pocket. The next dialog of that name begins
   * with it. Without `save` the caller forgets it once it is stored.
   */
  keptAs?: string
  /** Cancels the dialog from outside. */
  signal?: AbortSignal
}

alsoKept((field) => Boolean(field.closest('[data-kept]')))

/**
 * The dialog for every question, confirmation and small form. It resolves with the values by field name, or with
 * null when the person cancels. For markup with behaviour of its own there is `showModal`, for what can be done
 * with a record `openSheet`.
 *
 *   const title = `Delete invoice ${number} for ${customer}?`
 *   if (await openDialog({ title, okText: 'Delete invoice', danger: true })) await remove()
 *
 *   const fields = [{ name: 'amount', label: 'Amount', type: 'number', required: true }]
 *   const entered = await openDialog({ title: `Record payment · ${number}`, fields, okText: 'Record payment' })
 */
export function openDialog(options: DialogOptions): Promise<Record<string, any> | null> {
  const { title = '', note, okText = 'Save', cancelText = 'Cancel', danger } = options
  const { validate, save, signal, keptAs } = options
  const typed: Record<string, unknown> = (keptAs && recallData(keptAs)) || {}
  const fields = (options.fields ?? []).map((field) => ({ ...field, value: typed[field.name] ?? field.value }))
  const dialog = showModal(html`<section class="dlg"${keptAs && html` data-kept`}>
    <h2>${pictured(title)}</h2>
    ${note ? html`<p class="note">${note}</p>` : ''}
    ${fields.map(fieldMarkup)}
    <footer><p class="msg" role="alert"></p>
    <button type="button" class="btn quiet dlg-cancel">${pictured(cancelText)}</button>
    <button type="button" class="btn ${danger && 'danger sure'} dlg-ok">${pictured(okText)}</button></footer>
  </section>`)
  const message = dialog.querySelector('.msg')
  const cancel = dialog.querySelector<HTMLButtonElement>('.dlg-cancel')!
  const ok = dialog.querySelector<HTMLButtonElement>('.dlg-ok')!
  const photos = new Map<string, Promise<string>>()
  const controlOf = (field: Field) => dialog.querySelector<HTMLInputElement>(`#${CSS.escape(`dlg-${field.name}`)}`)

  return new Promise((resolve) => {
    // The focus is back in its place before the caller goes on.
    const end = (result: Record<string, any> | null) => {
      dialog.close()
      resolve(result)
    }
    const refuse = (text: string, field?: Field) => {
      say(message, text, 'err')
      const control = field && controlOf(field)
      control?.setAttribute('aria-invalid', 'true')
      control?.focus()
    }
    let isRefused = false
    const confirm = async () => {
      if (!hasGoodNumbers(dialog)) return
      const values: Record<string, string | boolean> = {}
      for (const field of fields) {
        const control = controlOf(field)
        control?.removeAttribute('aria-invalid')
        values[field.name] = field.type === 'photo' ? ((await photos.get(field.name)) ?? '') : enteredIn(field, control)
      }
      const missing = fields.find(({ name, required }) => required && !String(values[name] || '').trim())
      if (missing) return refuse(`${missing.label || missing.name} is required.`, missing)
      const fault = validate?.(values) || (save && dialog.open && (await finish(save(values))))
      if (fault) return refuse(fault)
      end(values)
    }
    /** Work under way can't be called off any more, so the dialog stays until it is known what became of it. */
    const finish = async (work: Promise<Fault>) => {
      say(message)
      cancel.disabled = true
      const fault = await work.catch(({ message: reason }: Error) => `That didn't work: ${explain(reason)}`)
      cancel.disabled = false
      isRefused = Boolean(fault)
      if (keptAs && !fault) forget(keptAs)
      return fault
    }

    for (const field of fields) if (field.type === 'photo') wirePhoto(controlOf(field)!, field.name, photos)
    ok.addEventListener('click', () => busy(ok, confirm))
    dialog.addEventListener('keydown', (event) => {
      if (event.key !== 'Enter' || event.isComposing || !(event.target instanceof HTMLInputElement)) return
      event.preventDefault()
      ok.click()
    })
    cancel.addEventListener('click', () => {
      // What couldn't be saved waits for the next try.
      if (keptAs && !isRefused) forget(keptAs)
      end(null)
    })
    if (keptAs)
      dialog.addEventListener('input', ({ target }) => {
        const field = fields.find((one) => controlOf(one) === target)
        if (!field || field.type === 'photo') return
        typed[field.name] = enteredIn(field, target as HTMLInputElement)
        keep(keptAs, JSON.stringify(typed))
      })
    signal?.addEventListener('abort', () => end(null))
    // However the browser closed it.
    dialog.addEventListener('close', () => resolve(null))
    mountHelpers(fields, controlOf)
    const first = fields[0] && controlOf(fields[0])
    // Enter never deletes anything by itself.
    ;(first ?? (danger ? cancel : ok)).focus()
  })
}
