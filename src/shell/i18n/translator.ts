import type { Configuration } from '../../core/client'
import { getLang } from '../../core/language'
import { WF } from '../../core/namespace'
import { type Answer, judge } from './answer'
import { hideBusy, showBusy } from './busy'
import { keepTranslations, translations } from './cache'
import { needsNoTranslation } from './choice'
import { LABELS, relabel } from './labels'
import { loadPhrases, ownTranslation } from './own'
import { isPublic, keysOf, ownTexts } from './own-text'
import { collectRuns, isWritten, reword, sourceOf, visibleFirst, WRITTEN } from './runs'

// The free service refuses larger or faster bursts, and then for the rest of the day.
const MM_MAX_PER_RUN = 2
const MM_BATCH_GAP = 400
const QUIET = 600

let inFlight = false
/** The service refused or can't be reached: nothing more is asked until another language is chosen. */
let stopped = false
/** The one run that is due; whoever schedules another replaces it. */
let due: ReturnType<typeof setTimeout> | undefined

declare module '../../core/client' {
  interface Configuration {
    /** Lookup address of the machine translation service. */
    MM_URL?: string
  }
}

/** Translates what the page shows and the device knows, and asks for the next few texts that it doesn't. */
export async function autoTranslate(language: string = getLang()): Promise<void> {
  if (inFlight) return
  if (needsNoTranslation(language)) return showOriginal()
  const runs = visibleFirst(collectRuns())
  paint(language)
  if (stopped || !window.WRENFOLD_CONFIG?.MM_URL) return hideBusy()

  inFlight = true
  try {
    const wanted = await unknownOf(runs, language)
    if (wanted.length) showBusy()
    await ask(wanted.slice(0, MM_MAX_PER_RUN), language)
  } finally {
    inFlight = false
    await goOn(getLang())
  }
}

/**
 * Translates what views draw later. What the device knows stands there before anybody sees the English; the rest is
 * asked for once the page has been quiet for a moment.
 */
export function watchPage(): void {
  const observer = new MutationObserver((changes) => {
    const language = getLang()
    if (language === 'en') return
    if (!needsNoTranslation(language)) for (const place of changedPlaces(changes)) paint(language, place)
    if (!inFlight) schedule(QUIET)
  })
  const texts = { childList: true, characterData: true, subtree: true }
  observer.observe(document.body, { ...texts, attributeFilter: LABELS })
  observer.observe(document.querySelector('title') ?? document.head, texts)
}

export function paint(language: string, place?: Element): void {
  const known = translations(language)
  const learned = (source: string, meant: string) => (meant === WRITTEN ? undefined : known.get(source))
  show((source, isLabel, meant) => ownTranslation(source, language, isLabel, meant) ?? learned(source, meant), place)
}

type Wording = (source: string, isLabel: boolean, meant: string) => string | undefined

function show(wording: Wording, place?: Element): void {
  const title = !place && document.querySelector('title')
  const text = (source: string, meant: string) => wording(source, false, meant)
  if (title) reword(collectRuns(title), text)
  reword(collectRuns(place), text)
  relabel(place ?? document.body, (source, meant) => wording(source, true, meant))
}

function changedPlaces(changes: MutationRecord[]): Set<Element> {
  const nodes = changes.flatMap(({ type, target, addedNodes }) => (type === 'childList' ? [...addedNodes] : [target]))
  const places = nodes.map((node) => (node instanceof Element ? node : node.parentElement))
  return new Set(places.filter((place) => place !== null))
}

/** The texts that the service may be asked for: those of the application, never what people wrote. */
async function unknownOf(runs: Text[], language: string): Promise<string[]> {
  await loadPhrases(language)
  const known = translations(language)
  const texts = runs.filter((run) => !isWritten(run)).map(sourceOf)
  const unknown = [...new Set(texts)].filter((text) => !known.has(text) && !ownTranslation(text, language))
  if (!unknown.length || isPublic()) return unknown
  const own = await ownTexts()
  return unknown.filter((text) => keysOf(text).every((key) => own.has(key)))
}

export function tryAgain(): void {
  stopped = false
}

function showOriginal(): void {
  show((source) => source)
  hideBusy()
  applyTerminology()
}

/** Lays the wording of the business's trade over the texts that were just set. */
export function applyTerminology(root?: ParentNode): void {
  try {
    const { _applyTerminology: apply } = WF
    apply?.(root)
  } catch {}
}

async function ask(texts: string[], language: string): Promise<void> {
  const answers = await Promise.all(texts.map((text) => request(text, language)))
  const known = translations(language)
  let learned = 0
  for (const [place, answer] of answers.entries()) {
    if (typeof answer !== 'object') continue
    known.set(texts[place]!, answer.text)
    learned++
  }
  if (learned) keepTranslations(language)
  if (answers.includes('stop') || (texts.length > 0 && !learned)) stopped = true
}

async function request(text: string, language: string): Promise<Answer> {
  const { MM_URL, SUPPORT_EMAIL = '' }: Configuration = window.WRENFOLD_CONFIG ?? {}
  const address = new URL(MM_URL!, window.location.href)
  address.searchParams.set('q', text)
  address.searchParams.set('langpair', `en|${language === 'zh' ? 'zh-CN' : language}`)
  address.searchParams.set('de', WF.SUPPORT_EMAIL ?? SUPPORT_EMAIL)
  try {
    const response = await fetch(address)
    return judge(response.status, response.ok ? await response.json() : null, text, language)
  } catch {
    return 'nothing'
  }
}

/** After a batch: the language may have changed while it was under way. */
async function goOn(language: string): Promise<void> {
  if (needsNoTranslation(language)) {
    showOriginal()
    return
  }
  paint(language)
  const missing = !stopped && (await unknownOf(collectRuns(), language)).length > 0
  // Another language that was chosen meanwhile has begun a run of its own.
  if (getLang() !== language) return
  if (missing) schedule(MM_BATCH_GAP)
  else hideBusy()
}

/** In the language that is chosen by then. */
function schedule(delay: number): void {
  clearTimeout(due)
  due = setTimeout(autoTranslate, delay)
}
