import { assessmentTitle } from '../../business/hazards'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { textIn } from '../../core/controls'
import { uuid } from '../../core/device/ids'
import { getLoc } from '../../core/device/position'
import { attachVoice } from '../../core/device/voice'
import { explain } from '../../core/failure'
import { today10 } from '../../core/format'
import { draw, html } from '../../core/html'
import { type FormPage, formPage } from '../../core/lists/form-page'
import { publish, WF } from '../../core/namespace'
import { $, say } from '../../core/page'
import { pageAll } from '../../core/reading'
import { saveNew } from '../../core/save-new'
import type { View } from '../../core/view'
import type { Assessment, Papers } from '../signing/papers'
import { speakTrade } from '../wording'
import { hazardsFor } from './hazards'

const packs = { _applyPackHazardList, _applyPackSiteSelect }

declare module '../../core/namespace' {
  interface Namespace extends Partial<typeof packs> {}
}

let list: View<Papers<Assessment>>
let page: FormPage

/** However often it is sent, it is one assessment. */
let id = uuid()

const ticks = () => [...$('flha-risk-wrap')!.querySelectorAll('input')]
const ticked = () => ticks().flatMap(({ checked, value }) => (checked ? value : []))

export function wireForm(mine: View<Papers<Assessment>>): void {
  list = mine
  $<HTMLInputElement>('flha-date')!.value = today10()
  attachVoice($<HTMLTextAreaElement>('flha-controls'))
  page = formPage({ formId: 'flha-form', label: '＋ New FLHA', backLabel: 'Back to FLHA list', btnClass: 'cat-add' })!
  speakTrade(page)
  page.addBtn.addEventListener('click', begin)
  $('flha-cancel')!.addEventListener('click', page.close)
  $('flha-job')!.addEventListener('change', prioritizeHazards)
  $('flha-copy')!.addEventListener('click', ({ currentTarget }) => busy(currentTarget as HTMLElement, copyLast))
  $('flha-form')!.addEventListener('submit', (event) => {
    event.preventDefault()
    void busy($('flha-post'), post)
  })
  fitIndustry()
  // The employer's industry may be known only later.
  document.addEventListener('wf:pack-ready', fitIndustry)
}

function fitIndustry(): void {
  offerPlaces()
  _applyPackHazardList()
  void _applyPackSiteSelect()
}

function begin(): void {
  id = uuid()
  for (const tick of ticks()) tick.checked = false
  $<HTMLTextAreaElement>('flha-controls')!.value = ''
  $<HTMLInputElement>('flha-date')!.value = today10()
  say('flha-msg')
  // The app stays open for days, and the office goes on planning.
  offerPlaces()
  prioritizeHazards()
  void _applyPackSiteSelect()
}

/** The jobs that the person leads, their others, and a general check: that one first where people work in visits. */
function offerPlaces(): void {
  const select = $<HTMLSelectElement>('flha-job')!
  const { ledJobs, myJobs } = WF.worker!
  const led = new Set(ledJobs.map((job) => job.id))
  const jobs = [...ledJobs, ...myJobs.filter((job) => !led.has(job.id))]
  const options = jobs.map((job) => html`<option value="${job.id}">${job.name || 'Job'}</option>`)
  const general = html`<option value="">${WF.GEN_LABEL}</option>`
  const chosen = select.options.length ? select.value : undefined
  draw(select, WF._packHazards?.() ? html`${general}${options}` : html`${options}${general}`)
  if (chosen !== undefined) select.value = chosen
}

/** An industry that works in visits has hazards of its own. */
function _applyPackHazardList(): void {
  prioritizeHazards()
  $('flha-hint')!.hidden = Boolean(WF._packHazards?.())
}

/** Puts on top what the trades on the chosen job's crew meet most. What is ticked stays so. */
function prioritizeHazards(): void {
  const { places = [], people = [] } = list.data?.crews ?? {}
  const crew = new Set(places.flatMap(({ job_id, worker }) => (job_id === textIn('flha-job') ? worker : [])))
  const trades = people.flatMap((person) => (crew.has(person.id) ? person.trade : []))
  const before = new Set(ticked())
  draw(
    $('flha-risk-wrap'),
    html`${hazardsFor(trades).map(
      ({ key, text, likely }) =>
        html`<label class="tick${likely && ' likely'}"><input type="checkbox" value="${key}"${before.has(key) && html` checked`}> <span>${text}${likely && ' ⭐'}</span></label>`,
    )}`,
  )
}

/** The form may be open before the crews are read. Whoever has begun to tick finds everything where it was. */
export function renewHazards(): void {
  if (!ticked().length) prioritizeHazards()
}

/** For a general check of a business that works in visits: at which customer's. */
async function _applyPackSiteSelect(): Promise<void> {
  const select = $<HTMLSelectElement>('flha-site')!
  if (!WF._packHazards?.() || select.options.length) return
  // What can't be read is offered when the form opens again.
  const plans = await readPlans().catch(() => null)
  if (!plans || select.options.length) return
  select.closest<HTMLElement>('.field')!.hidden = false
  draw(select, html`<option value="">— Which site? —</option>`)
  const sites = plans.map(({ customer_name, address }) => [customer_name, address].filter(Boolean).join(' — '))
  for (const site of new Set(sites.filter(Boolean))) select.add(new Option(site))
}

/** The plans of the person's own round. Who has none may be sent to anybody. */
async function readPlans() {
  const { selves, profile } = WF.worker!
  const plans = () =>
    supa
      .from('service_schedules')
      .select('customer_name, address')
      .eq('employer', profile.employer!)
      .eq('active', true)
      .order('customer_name')
      .order('id')
  const own = await pageAll((from, to) => plans().in('worker', selves).range(from, to))
  return own.length ? own : pageAll((from, to) => plans().range(from, to))
}

/** Takes over what was found last on the same job. */
async function copyLast(): Promise<void> {
  const job = textIn('flha-job')
  const newest = supa.from('flha').select('risks, control_measures').order('created_at', { ascending: false }).limit(1)
  const { data, error } = await (job
    ? newest.eq('job_id', job)
    : newest.is('job_id', null).in('created_by', WF.worker!.selves))
  if (error) return say('flha-msg', `Couldn't look for it: ${explain(error.message)}`, 'err')
  if (!data[0]) return say('flha-msg', 'No previous FLHA for this project to copy.', 'err')
  const { risks, control_measures } = data[0]
  for (const tick of ticks()) tick.checked = Boolean(risks?.includes(tick.value))
  $<HTMLTextAreaElement>('flha-controls')!.value = control_measures ?? ''
  say('flha-msg', 'Copied — review, then post. Fresh signatures + a new GPS stamp are captured on submit.', 'ok')
}

async function post(): Promise<void> {
  say('flha-msg', 'Stamping your location & posting…')
  const posted = id
  const { user, profile } = WF.worker!
  const job = textIn('flha-job') || null
  const site = job ? '' : textIn('flha-site')
  const assessment = {
    employer: profile.employer!,
    job_id: job,
    created_by: user.id,
    assessment_date: textIn('flha-date') || null,
    risks: ticked(),
    control_measures: textIn('flha-controls').trim() || null,
    status: 'pending',
    ...(site && { site_label: site }),
  }
  const place = await getLoc()
  const row = { ...assessment, id, gps_lat: place?.lat ?? null, gps_lng: place?.lng ?? null }
  const { error } = await saveNew('flha', row, assessment)
  if (error) return say('flha-msg', `Couldn't post: ${explain(error.message)}`, 'err')
  const crew = WF._term?.('crew') ?? 'crew'
  say('flha-msg', `${assessmentTitle()} posted ✓ — your ${crew} will read & sign it on their phones.`, 'ok')
  await list.load()
  setTimeout(() => posted === id && page.close(), 800)
}

publish(packs)
