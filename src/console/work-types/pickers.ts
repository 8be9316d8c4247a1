import { put } from '../../core/controls'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { $ } from '../../core/page'
import { delayed } from '../../core/pause'
import { addOwn, fillSelect, isForOne, load, suggest } from './catalogue'

/** The pickers of the invoice, estimate and project forms, with the fields whose text tells the kind of work. */
const PICKERS = [
  ['ib-worktype', 'ib-subject'],
  ['eb-worktype', 'eb-subject'],
  ['jb-worktype', 'job-name'],
] as const

const PAUSE = 400
/** Stands for a kind of work that isn't listed yet. */
const OWN = 'own'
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
      if ([...picker.options].some(({ value }) => value === OWN)) return
      // A stored document may have been opened meanwhile.
      const { value, selectedOptions } = picker
      const label = selectedOptions[0]?.text
      fill(picker, value)
      put(picker.id, value, label)
    })
    picker.addEventListener('change', () => {
      if (picker.value === OWN) void addKind(picker)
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
  if (suggestion?.service_id && !picker.value) fill(picker, '', suggestion.service_id)
}

function fill(picker: HTMLSelectElement, chosen?: string, suggested?: string): void {
  fillSelect(picker, chosen, suggested)
  if (isForOne()) picker.add(new Option('+ Add your own…', OWN))
}

/** Adds a kind of work that only this business does, and chooses it. */
async function addKind(picker: HTMLSelectElement): Promise<void> {
  picker.value = ''
  const trades = new Map((await load()).map(({ trade_key, trade_en }) => [trade_key, trade_en]))
  await openDialog({
    title: 'Add your own kind of work',
    okText: 'Add',
    fields: [
      { name: 'label', label: 'What you call it', required: true },
      {
        name: 'trade',
        label: 'Trade',
        type: 'select',
        options: [...trades].map(([value, label]) => ({ value, label })),
      },
    ],
    async save({ label, trade }) {
      try {
        const { id } = await addOwn(trade, label)
        fill(picker, id)
        picker.dispatchEvent(new Event('change', { bubbles: true }))
      } catch (error) {
        return explain((error as Error).message)
      }
    },
  })
}

function isNew(element: Element): boolean {
  if (served.has(element)) return false
  served.add(element)
  return true
}
