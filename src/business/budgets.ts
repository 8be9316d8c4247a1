import { busy } from '../core/busy'
import { supa } from '../core/client'
import { explain } from '../core/failure'
import { draw, html } from '../core/html'
import { pictured } from '../core/label'
import { showModal } from '../core/modal'
import { amountIn, money2 } from '../core/money'
import { entered, hasGoodNumbers } from '../core/number-fields'
import { $, say } from '../core/page'

/** What the budget is divided into. */
const COST_CODES = ['Rough-In', 'Underground', 'Finishing', 'Service/Repair', 'General']
/** Hours of the whole job that no code has. */
const REST = ''

/** Counts the openings: an answer meant for an earlier one must not touch what the dialog shows now. */
let opened = 0

/** Opens the labour budget of a job: estimated hours for each cost code. `saved` runs when they were changed. */
export async function openJobBudgets(jobId: string, name?: string | null, saved?: () => unknown): Promise<void> {
  const modal = $<HTMLDialogElement>('jb-modal')
  const save = $<HTMLButtonElement>('jb-save')
  if (!modal || !save) return
  save.onclick = () => busy(save, () => store(modal, saved))
  const opening = ++opened
  modal.dataset.job = jobId
  draw($('jb-title'), pictured(`⏱ Labour budget — ${name || 'Project'}`))
  draw($('jb-rows'), html``)
  say('jb-msg', 'Loading…')
  save.disabled = true
  showModal(modal)

  const { data, error } = await supa.from('jobs').select('budget_by_code, budget_hours').eq('id', jobId).single()
  if (opening !== opened) return
  if (error) {
    // An empty form saved over the budget would wipe it.
    say('jb-msg', `The saved budget couldn't be read, so it can't be changed now: ${explain(error.message)}`, 'err')
    return
  }
  drawRows(data.budget_by_code ?? {}, Number(data.budget_hours))
  say('jb-msg')
  save.disabled = false
  $('jb-rows')?.querySelector('input')?.focus()
}

/** Codes with hours and the hours of the whole job; null for a budget without any. */
function budgetOf(hours: Record<string, unknown>) {
  const entries = Object.entries(hours).flatMap(([code, value]): [string, number][] => {
    const number = Number(value)
    return number > 0 && Number.isFinite(number) ? [[code, number]] : []
  })
  const coded = entries.filter(([code]) => code !== REST)
  return {
    budget_by_code: coded.length ? Object.fromEntries(coded) : null,
    budget_hours: money2(sumOf(entries)) || null,
  }
}

const sumOf = (entries: [string, number][]) => entries.reduce((sum, [, hours]) => sum + Number(hours), 0)

/** Shows what is saved. A new project has its hours in one sum, which whoever fills in the codes divides among them. */
function drawRows(saved: Record<string, number>, whole: number): void {
  const rest = money2(whole - sumOf(Object.entries(saved)))
  const codes = [...new Set([...COST_CODES, ...Object.keys(saved), ...(rest > 0 ? [REST] : [])])]
  const rows = $('jb-rows')!
  draw(
    rows,
    html`${codes.map(
      (
        code,
        place,
      ) => html`<div class="field budget-row"><label for="jb-code-${place}">${code || 'Not divided yet'}</label>
        <input id="jb-code-${place}" data-code="${code}" min="0" inputmode="decimal" placeholder="0"
          value="${code ? saved[code] : rest}"></div>`,
    )}`,
  )
  const undivided = rows.querySelector<HTMLInputElement>('[data-code=""]')
  let isTyped = false
  rows.oninput = ({ target }) => {
    isTyped ||= target === undivided
    if (!undivided || isTyped) return
    const coded = [...rows.querySelectorAll<HTMLInputElement>('[data-code]:not([data-code=""])')]
    const divided = coded.reduce((sum, field) => sum + (amountIn(entered(field)) ?? 0), 0)
    undivided.value = String(Math.max(0, money2(whole - divided)))
  }
}

async function store(modal: HTMLDialogElement, saved?: () => unknown): Promise<void> {
  if (!hasGoodNumbers(modal)) return
  const jobId = modal.dataset.job!
  const opening = opened
  const inputs = [...modal.querySelectorAll<HTMLInputElement>('#jb-rows input')]
  const budget = budgetOf(Object.fromEntries(inputs.map((input) => [input.dataset.code, input.value])))
  say('jb-msg', 'Saving…')
  const { data, error } = await supa.from('jobs').update(budget).eq('id', jobId).select('id')
  // To the database it is no error when a change reaches nothing.
  const fault = error
    ? explain(error.message)
    : !data.length && "the job was deleted meanwhile, or you don't have the right to change it."
  if (!fault) saved?.()
  if (opening !== opened) return
  if (fault) return say('jb-msg', `Couldn't save: ${fault}`, 'err')
  say('jb-msg', `Saved ✓ — ${budget.budget_hours ?? 0} h total. Burn shows in the job-costing report.`, 'ok')
  setTimeout(() => opening === opened && modal.close(), 1000)
}
