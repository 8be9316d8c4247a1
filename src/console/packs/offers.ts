import { WF } from '../../core/namespace'
import { activePack, currentPack } from './active'
import { PACK_CHECKLISTS } from './checklists'
import { INDUSTRY_PACKS, packNamed } from './industries'

type Labels = Record<string, string>

/** What the active industry offers the views. Each answers for the industry that is active when it is asked. */
export const _packHide = (): string[] => currentPack().hide ?? []
export const _packServices = (): string[] => [...(currentPack().presets?.services ?? [])]
export const _packExpCats = (): string[] | null => filled(currentPack().expenseCats)
export const _packPrompts = (): string[] | null => currentPack().prompts?.slice() ?? null

/** What is usual on invoices. A page that writes them for several businesses names the industry of one. */
export const _packInvoiceItems = (code?: string | null): string[] | null =>
  filled((packNamed(code) ?? currentPack()).invoiceItems)

/** The risks of a business that works in visits. The others have those of the building trades. */
export const _packHazards = (): Labels | null => currentPack().hazards ?? null

/** Whether a visit's report tells the customer of the way there, unless the business decided. */
export const _packShowsTravel = (): boolean => activePack() === 'homecare'

/** What is ticked off at a visit for this service. */
export function _packChecklist(service?: string | null): string[] | null {
  const lists = PACK_CHECKLISTS[activePack()]
  const title = service?.trim() ?? ''
  return lists ? filled(Object.hasOwn(lists, title) ? lists[title] : lists._default) : null
}

/**
 * The name of every risk that was ever ticked, also before the business changed its industry. Where several lists
 * name one, the list in use counts.
 */
export function _hazardLabels(): Labels {
  const { FLHA_RISKS: ofTrades = {} } = WF
  const ofPacks = Object.values(INDUSTRY_PACKS).map(({ hazards }) => hazards)
  return Object.assign({}, ofTrades, ...ofPacks, _packHazards() ?? ofTrades)
}

/** Every industry by its code, as lists name it. */
export function _packNames(): [code: string, name: string][] {
  return Object.entries(INDUSTRY_PACKS).map(([code, { name, emoji }]) => [
    code,
    `${emoji ? `${emoji} ` : ''}${name || code}`,
  ])
}

const filled = (list?: string[]): string[] | null => (list?.length ? list : null)
