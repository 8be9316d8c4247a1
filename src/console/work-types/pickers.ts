import { $ } from '../../core/page'
import { delayed } from '../../core/pause'
import { fillSelect, load, suggest } from './catalogue'

/** The pickers of the invoice, estimate and project forms, with the fields whose text tells the kind of work. */
const PICKERS = [
  ['ib-worktype', 'ib-subject'],
  ['eb-worktype', 'eb-subject'],
  ['jb-worktype', 'job-name'],
] as const

const PAUSE = 400
const served = new WeakSet<Element>()

/** Fills the pickers whenever their forms are drawn, and keeps suggesting while somebody types the subject. */
export function servePickers(): void {
  const look = () => {
    for (const [picker, subject] of PICKERS) serve($<HTMLSelectElement>(picker), $<HTMLInputElement>(subject))
  }
  new MutationObserver(look).observe(document.body, { childList: true, subtree: true })
  look()
}

function serve(picker: HTMLSelectElement | null, subject: HTMLInputElement | null): void {
  if (!picker) return
  if (isNew(picker)) {
    load().then(() => {
      if (picker.options.length <= 1) fillSelect(picker)
    })
  }
  if (!subject || !isNew(subject)) return
  // The form may have a new picker by then.
  const propose = () => suggestFor($<HTMLSelectElement>(picker.id), subject.value)
  subject.addEventListener('input', delayed(propose, PAUSE))
}

async function suggestFor(picker: HTMLSelectElement | null, text: string): Promise<void> {
  if (!picker || picker.value) return
  const [suggestion] = await Promise.all([suggest(text), load()])
  if (suggestion?.service_id && !picker.value) fillSelect(picker, '', suggestion.service_id)
}

function isNew(element: Element): boolean {
  if (served.has(element)) return false
  served.add(element)
  return true
}
