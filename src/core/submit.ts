import { busy } from './busy'
import { $ } from './page'

/** Runs `work` when somebody sends a form, whose button rests until it has ended. A page may lack the form. */
export function onSubmit(id: string, work: (form: HTMLFormElement) => unknown): void {
  const form = $<HTMLFormElement>(id)
  form?.addEventListener('submit', (event) => {
    event.preventDefault()
    void busy(form.querySelector<HTMLElement>('.btn'), () => work(form))
  })
}
