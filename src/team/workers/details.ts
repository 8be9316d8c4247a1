import { managesBusiness } from '../../business/managing'
import { cadenceOf, rateOf } from '../../business/pay'
import { settingsOf, todayAt } from '../../business/settings'
import { type PayTerms, plannedFrom, termsNow } from '../../business/terms'
import { busy, isBusy } from '../../core/busy'
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { currencySign, displayName } from '../../core/format'
import { draw, html, type Markup, theirs } from '../../core/html'
import { $, say } from '../../core/page'
import { run } from '../../shell/areas'
import { load, manager } from '../manager'
import { mayPay } from '../payroll/rights'
import type { Person } from '../team'

interface Field {
  name: string
  label: string
  kind?: 'date' | 'number' | 'textarea' | 'checkbox'
  choices?: Record<string, string>
  /** Stands while the profile says nothing. */
  usual?: string | boolean
  /** Whoever runs payroll changes it; the other fields are for those who manage the business. */
  terms?: boolean
  /** Of the terms, those that are stored another way. */
  pay?: boolean
  hint?: string
}

const same = (...choices: string[]) => Object.fromEntries(choices.map((choice) => [choice, choice]))

const FIELDS: Field[] = [
  { name: 'first_name', label: 'First name' },
  { name: 'last_name', label: 'Last name' },
  { name: 'phone', label: 'Phone' },
  { name: 'job_title', label: 'Job title' },
  { name: 'dob', label: 'Date of birth', kind: 'date' },
  { name: 'address', label: 'Home address' },
  { name: 'emergency_name', label: 'Emergency contact' },
  { name: 'emergency_phone', label: 'Emergency phone' },
  {
    name: 'employment_type',
    label: 'Employment type',
    choices: { '': '—', ...same('Full-time', 'Part-time', 'Casual', 'Subcontractor') },
  },
  { name: 'employment_status', label: 'Status', choices: same('Active', 'On Leave', 'Terminated'), usual: 'Active' },
  { terms: true, name: 'hire_date', label: 'Hire date', kind: 'date' },
  {
    terms: true,
    name: 'pay_type',
    label: 'Pay type',
    choices: same('Hourly', 'Salary', 'Commission'),
    usual: 'Hourly',
  },
  { terms: true, name: 'bill_rate', label: 'Client bill rate ($/hr)', kind: 'number' },
  {
    terms: true,
    pay: true,
    name: 'pay_cadence',
    label: 'Pay cadence',
    choices: {
      weekly: 'Weekly',
      biweekly: 'Bi-weekly',
      semimonthly: 'Semi-monthly (1st & 15th)',
      monthly: 'Monthly',
    },
  },
  {
    terms: true,
    pay: true,
    name: 'salary_amount',
    label: 'Salary amount',
    kind: 'number',
  },
  {
    terms: true,
    pay: true,
    name: 'salary_basis',
    label: 'Salary',
    choices: { monthly: 'per month', annual: 'per year' },
    usual: 'monthly',
  },
  { terms: true, pay: true, name: 'pay_rate', label: 'Hourly rate', kind: 'number' },
  {
    terms: true,
    pay: true,
    name: 'pay_from',
    label: 'Changes of pay hold from',
    kind: 'date',
    hint: 'What was earned before stays. A salary changes with the next pay period. To correct a mistake, choose an earlier day.',
  },
  { name: 'certifications', label: 'Certifications / tickets' },
  { name: 'license_no', label: 'License / ticket #' },
  { name: 'license_expiry', label: 'License expiry', kind: 'date' },
  { name: 'worker_notes', label: 'Notes', kind: 'textarea' },
  { terms: true, name: 'overtime_eligible', label: 'Overtime eligible', kind: 'checkbox', usual: true },
  { name: 'is_lead', label: 'Crew lead (can invite and track their own crew in the crew app)', kind: 'checkbox' },
]

/** Whoever signs in says for themselves what they are called. */
const NAME: Field = { name: 'full_name', label: 'Full name' }

const LARGEST_FILE = 10 * 1024 * 1024

/** Whose details are open, the day on which the pay that they show begins if that is still to come, and what the fields held then. */
let open: Person | null = null
let planned: string | undefined
let before: Record<string, string | boolean> = {}
let fields = FIELDS

const control = (name: string) => $<HTMLInputElement>(`wd-${name}`)!
const typed = (name: string) => control(name).value.trim()
const entered = () =>
  Object.fromEntries(fields.map(({ name, kind }) => [name, kind === 'checkbox' ? control(name).checked : typed(name)]))

/** The form with what the office keeps of a person: how to reach them, how they are employed and how they are paid. */
export function wireDetails(terminated: (person: Person) => unknown): void {
  $('wd-form')?.addEventListener('submit', (event) => save(event, terminated))
  $('wd-cancel')?.addEventListener('click', hide)
  $('wd-record')?.addEventListener('click', printRecord)
  $('wd-fields')?.addEventListener('change', showSalary)
}

export function openWorkerDetails(person: Person): void {
  open = person
  fields = person.managed ? [NAME, ...FIELDS] : FIELDS
  const last = (person.earlier_pay as PayTerms[] | null)?.at(-1)
  // What was planned and taken back has left its day behind.
  planned = last && agreedIn(last) !== agreedIn(person) ? plannedFrom(person, settingsOf(manager.business)) : undefined
  const values = {
    ...person,
    pay_cadence: cadenceOf(person),
    salary_basis: person.salary_basis?.toLowerCase(),
    pay_from: planned ?? todayAt(manager.business),
  }
  draw($('wd-title'), html`Worker details — ${theirs(displayName(person))}`)
  draw($('wd-fields'), html`${fields.map((field) => fieldMarkup(field, values))}`)
  before = entered()
  control('resume').value = ''
  control('resume').disabled = !managesBusiness()
  $('wd-save')!.hidden = !managesBusiness() && !mayPay()
  say('wd-msg')
  showSalary()
  void showResume(person.resume_path)
  $('wd-panel')!.hidden = false
  $('wd-title')!.focus({ preventScroll: true })
  $('wd-panel')!.scrollIntoView({ behavior: 'smooth' })
}

/** What somebody is paid, in short: a salary that was agreed once stays beside an hourly rate. */
const agreedIn = (terms: PayTerms) => [terms.pay_type || 'Hourly', rateOf(terms), cadenceOf(terms)].join()

function fieldMarkup({ name, label, kind, choices, usual, terms, hint }: Field, values: object): Markup {
  const value = (values as Record<string, unknown>)[name] ?? usual ?? ''
  const id = `wd-${name}`
  const barred = !(terms ? mayPay() : managesBusiness()) && html` disabled`
  if (kind === 'checkbox') {
    return html`<label class="tick all"><input type="checkbox" id="${id}"${value === true && html` checked`}${barred}> <span>${label}</span></label>`
  }
  if (choices) {
    const option = ([key, text]: [string, string]) =>
      html`<option value="${key}"${key === value && html` selected`}>${text}</option>`
    return html`<div class="field"><label for="${id}">${label}</label><select id="${id}"${barred}>${Object.entries(choices).map(option)}</select></div>`
  }
  if (kind === 'textarea') {
    return html`<div class="field all"><label for="${id}">${label}</label><textarea id="${id}" rows="3"${barred}>${value}</textarea></div>`
  }
  return html`<div class="field"><label for="${id}">${label.replace('$', currencySign().trim())}</label><input id="${id}" ${kind === 'number' ? html`inputmode="decimal" min="0"` : html`type="${kind ?? 'text'}"`}${barred} value="${value}">${hint && html`<span class="hint">${hint}</span>`}</div>`
}

function showSalary(): void {
  const isSalary = typed('pay_type') === 'Salary'
  for (const name of ['salary_amount', 'salary_basis', 'pay_rate']) {
    control(name).closest<HTMLElement>('.field')!.hidden = isSalary === (name === 'pay_rate')
  }
}

async function showResume(path: string | null): Promise<void> {
  const line = $('wd-resume-line')!
  if (!path) return void (line.textContent = 'No résumé uploaded yet.')
  line.textContent = 'Loading résumé…'
  const { data } = await supa.storage.from('documents').createSignedUrl(path, 3600)
  if (open?.resume_path !== path) return
  const link =
    data &&
    html`On file: <a href="${data.signedUrl}" target="_blank" rel="noopener">Download résumé ↓</a> — upload a new file to replace it.`
  draw(line, link ?? html`Résumé on file.`)
}

function printRecord(): void {
  const { business } = manager
  if (open) void run('_printWorkerDoc', termsNow(open, settingsOf(business)), business)
}

function hide(): void {
  $('wd-panel')!.hidden = true
}

async function save(event: SubmitEvent, terminated: (person: Person) => unknown): Promise<void> {
  event.preventDefault()
  const button = $<HTMLButtonElement>('wd-save')!
  const person = open
  if (!person || isBusy(button)) return
  const isTerminated = typed('employment_status') === 'Terminated' && before.employment_status !== 'Terminated'
  say('wd-msg', 'Saving…')
  const fault = await busy(button, async () => {
    const why = await store(person)
    // Opened again, the form shows what is stored now.
    if (!why) await load()
    return why
  })
  if (fault) return say('wd-msg', fault, 'err')
  say('wd-msg', 'Saved ✓', 'ok')
  // Somebody else's details may be open by then.
  setTimeout(() => open === person && hide(), 700)
  if (isTerminated) terminated(person)
}

/** Answers what went wrong. */
async function store(person: Person): Promise<string | undefined> {
  // What somebody else in the office has changed meanwhile stays, and who keeps an address need not be who sets pay.
  const now = entered()
  const changed = fields.filter(({ name }) => now[name] !== before[name])
  const isDated = now.pay_from !== before.pay_from
  // Untouched it is the business's today, whatever day it was when the details were opened, or that of the pay that is planned.
  const pay_from = isDated ? String(now.pay_from) : planned
  const has = (...names: string[]) => changed.some(({ name }) => names.includes(name))
  const isPaidAnew = changed.some(({ pay, name }) => pay && name !== 'pay_from')
  const file = control('resume').files?.[0]
  const resume: Upload = file ? await upload(file, person.id) : {}
  if (resume.fault) return resume.fault
  const kept = await supa.rpc('employer_set_worker_details', {
    p_worker: person.id,
    p: {
      ...Object.fromEntries(changed.flatMap(({ name, pay }) => (pay ? [] : [[name, now[name]]]))),
      ...(file && { resume_path: resume.path }),
      // By itself the day is that of the last change, which stays where it is when another one follows.
      ...(pay_from && (has('pay_type') || (isDated && !isPaidAnew)) && { pay_from }),
    },
  })
  if (kept.error) return kept.error.message
  if (!isPaidAnew) return
  const paid = await supa.rpc('employer_set_worker_pay', {
    p_worker: person.id,
    p_from: pay_from || undefined,
    ...(has('pay_cadence') && { p_pay_cadence: String(now.pay_cadence) }),
    ...(has('pay_rate') && { p_pay_rate: Number(now.pay_rate) }),
    // An amount means something by the month or the year alone.
    ...(has('salary_amount', 'salary_basis') && {
      p_salary_amount: Number(now.salary_amount),
      p_salary_basis: String(now.salary_basis),
    }),
  })
  if (paid.error) return `Worker details saved, but the pay/salary change didn't save: ${explain(paid.error.message)}`
}

interface Upload {
  path?: string
  fault?: string
}

async function upload(file: File, person: string): Promise<Upload> {
  if (file.size > LARGEST_FILE) return { fault: 'Résumé is over 10MB.' }
  const path = `${manager.business}/resume_${person}_${Date.now()}_${file.name.replace(/[^\w.-]/g, '_')}`
  const { error } = await supa.storage.from('documents').upload(path, file)
  return error ? { fault: `Résumé upload failed: ${explain(error.message)}` } : { path }
}
