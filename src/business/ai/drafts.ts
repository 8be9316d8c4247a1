/*
 * Adds drafting buttons to text fields and has rough words rewritten in place. `wireAIDrafts` runs
 * `addButtons` at once and again after the page changes, and one click listener on the document
 * serves the buttons, whenever they were added. A click goes to the bill scan or to `draft`, which
 * finds the field by the id on the button and replaces its text through `improve`. The marks on
 * the elements, `data-ai-ready` above all, keep repeated passes from adding anything twice.
 */
import { busy } from '../../core/busy'
import { callFunction } from '../../core/functions'
import { makeButton } from '../../core/label'
import { $ } from '../../core/page'
import { delayed } from '../../core/pause'
import { toast } from '../../core/toast'
import { offerBillScan, scanBill } from './scan'

/** Text fields that get a drafting button wherever they appear, by the kind of text they hold. */
const FIELDS: Record<string, string[]> = {
  draft_pro: [
    'co-notes',
    'qt-desc',
    'mo-note',
    'wo-note',
    'ws-body',
    'ws-hazards',
    'ws-actions',
    'pref-notes',
    'pref-tc',
    'pay-instructions',
    'cu-notes',
    'sup-body',
    'note-text',
    'ct-instr',
    'wtc-notes',
    'dlg-what',
    'dlg-issues',
  ],
  draft_flha: ['flha-controls'],
  draft_daily_log: ['dlg-work'],
}

declare global {
  interface Window {
    __aiWired?: boolean
    __aiSeq?: number
  }
}

/** Puts "Draft with AI" under the page's text fields and the bill scan into its views, now and whenever the page grows. */
export function wireAIDrafts(): void {
  // A second run would add another listener, and each click would then be handled twice.
  if (window.__aiWired) return
  window.__aiWired = true
  addButtons()
  // The buttons added by a pass set off one more pass; that one finds the fields marked and adds
  // nothing, so it ends there.
  new MutationObserver(delayed(addButtons, 150)).observe(document.body, { childList: true, subtree: true })
  document.addEventListener('click', (event) => {
    const button = (event.target as Element).closest<HTMLButtonElement>(
      '[data-ai-scan], button[data-ai][data-ai-target]',
    )
    if (button?.dataset.aiScan !== undefined) scanBill()
    else if (button) draft(button)
  })
}

function addButtons(): void {
  for (const [task, ids] of Object.entries(FIELDS)) {
    for (const id of ids) {
      const field = $(id)
      // A task already written in the page's markup wins over the one from `FIELDS`.
      if (field instanceof HTMLTextAreaElement) field.dataset.ai ??= task
    }
  }
  for (const field of document.querySelectorAll<HTMLTextAreaElement>('textarea[data-ai]:not([data-ai-ready])')) {
    field.dataset.aiReady = '1'
    // The button refers to its field by id, so a field without one gets `ai_ta_1`, `ai_ta_2` and
    // so on.
    if (!field.id) field.id = `ai_ta_${(window.__aiSeq = (window.__aiSeq ?? 0) + 1)}`
    // A button that already points at this field is enough.
    if (document.querySelector(`[data-ai-target="${CSS.escape(field.id)}"]`)) continue
    const button = makeButton('✨ Draft with AI', 'mini ai-draft')
    button.dataset.ai = field.dataset.ai || 'draft_pro'
    button.dataset.aiTarget = field.id
    field.after(button)
  }
  // This can run on every pass, as a missing view or one that has its button is passed over.
  for (const view of ['view-expenses', 'view-invoices']) offerBillScan($(view))
}

async function draft(button: HTMLButtonElement): Promise<void> {
  const field = $<HTMLTextAreaElement>(button.dataset.aiTarget ?? '')
  if (!field) return
  const input = field.value.trim()
  if (input.length < 3) {
    field.focus()
    toast("Jot a few rough words first, then tap ✨ and I'll clean it up.")
    return
  }
  await busy(button, () => improve(field, input, button.dataset.ai || 'draft_pro'), '✨ Drafting…')
}

async function improve(field: HTMLTextAreaElement, input: string, task: string): Promise<void> {
  try {
    const { text, notice } = await drafted(task, input)
    // Words typed while the draft was under way are worth more than the draft.
    if (field.value.trim() !== input) throw new Error('the text changed meanwhile')
    field.value = text
    // Setting a value by script fires no event, so whatever listens for typing is told here.
    field.dispatchEvent(new Event('input', { bubbles: true }))
    if (notice) toast(notice)
  } catch (error) {
    toast(`Couldn't draft right now: ${(error as Error).message}\n\nYou can still type it yourself.`)
  }
}

async function drafted(task: string, input: string): Promise<{ text: string; notice?: string }> {
  if (navigator.onLine === false) throw new Error("You're offline — write it manually for now.")
  const { answer, failure } = await callFunction('ai-assist', { task, input })
  // An empty text counts as a failure too, so a field is never blanked. The service's own reason
  // comes first, then that of the call.
  if (!answer?.text) throw new Error(answer?.error || failure || "AI isn't set up yet.")
  return { text: answer.text, notice: answer.notice }
}
