import { busy } from '../core/busy'
import { changesTo } from '../core/changes'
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
/** What was stored then. */
let before: Codes = {}

/** Hours by code. */
type Codes = Record<string, number | undefined>
interface Budget {
  budget_by_code: Codes | null
  budget_hours: number | null
}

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

  const { data, error } = await read(jobId).single()
  if (opening !== opened) return
  if (error) {
    // An empty form saved over the budget would wipe it.
    say('jb-msg', `The saved budget couldn't be read, so it can't be changed now: ${explain(error.message)}`, 'err')
    return
  }
  before = data.budget_by_code ?? {}
  drawRows(before, Number(data.budget_hours))
  say('jb-msg')
  save.disabled = false
  $('jb-rows')?.querySelector('input')?.focus()
}

const NONE: Budget = { budget_by_code: null, budget_hours: null }
const read = (jobId: string) => supa.from('jobs').select('budget_by_code, budget_hours').eq('id', jobId)

/** What was changed in the dialog: the hours of codes, none where they were taken off, and the rest if somebody has typed it. */
function changesHere() {
  const inputs = [...$('jb-rows')!.querySelectorAll('input')]
  const hoursIn = ({ value }: HTMLInputElement) =>
    Number(value) > 0 && Number(value) < Infinity ? Number(value) : undefined
  const codes = inputs
    .filter(({ dataset }) => dataset.code !== REST)
    .map((input) => [input.dataset.code, hoursIn(input)])
  const typed = inputs.find(({ dataset }) => dataset.typed)
  return { codes: changesTo<Codes>(before, Object.fromEntries(codes)), rest: typed && (hoursIn(typed) ?? 0) }
}

/** The budget as it is stored by now, with these changes; nothing for one without any hours. */
function changed({ budget_by_code, budget_hours }: Budget, { codes, rest }: ReturnType<typeof changesHere>): Budget {
  const stored = budget_by_code ?? {}
  const hours = Object.fromEntries(Object.entries({ ...stored, ...codes }).filter(([, hours]) => hours))
  const whole = Number(budget_hours)
  const undivided = rest ?? (restOf(whole, stored) && restOf(whole, hours))
  return {
    budget_by_code: Object.keys(hours).length ? hours : null,
    budget_hours: money2(sumOf(hours) + undivided) || null,
  }
}

const sumOf = (codes: Codes) => Object.values(codes).reduce<number>((sum, hours) => sum + Number(hours ?? 0), 0)
const restOf = (whole: number, codes: Codes) => Math.max(0, money2(whole - sumOf(codes)))

/** Shows what is saved. A new project has its hours in one sum, which whoever fills in the codes divides among them. */
function drawRows(saved: Codes, whole: number): void {
  const rest = restOf(whole, saved)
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
  rows.oninput = ({ target }) => {
    if (!undivided) return
    if (target === undivided) undivided.dataset.typed = 'yes'
    if (undivided.dataset.typed) return
    const coded = [...rows.querySelectorAll<HTMLInputElement>('[data-code]:not([data-code=""])')]
    const divided = coded.reduce((sum, field) => sum + (amountIn(entered(field)) ?? 0), 0)
    undivided.value = String(Math.max(0, money2(whole - divided)))
  }
}

async function store(modal: HTMLDialogElement, saved?: () => unknown): Promise<void> {
  if (!hasGoodNumbers(modal)) return
  const jobId = modal.dataset.job!
  const opening = opened
  say('jb-msg', 'Saving…')
  const changes = changesHere()
  // The answer may get lost: what was tried counts as changed from now on, also once it is what it was before.
  for (const code of Object.keys(changes.codes)) before[code] = -1
  const now = await read(jobId)
  const budget = changed(now.data?.[0] ?? NONE, changes)
  const { data, error } = now.error ? now : await supa.from('jobs').update(budget).eq('id', jobId).select('id')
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
