/*
 * Gathers the functions and tables of the industry packs into one object and publishes it on the
 * shared namespace as soon as the module is imported. A smaller handle on window offers many of
 * the same functions under other names. Both work on the one active industry, so setPack through
 * either changes what the other answers.
 */
import { publish, WF } from '../../core/namespace'
import { applyTenantBrand } from '../branding/brand'
import { applyTerminology } from '../wording/page'
import { term, termHtml, termText } from '../wording/term'
import { activePack, defaultPack, OFFERED_PACKS, offeredPacks, packageInfo, setPack } from './active'
import { PACK_CHECKLISTS } from './checklists'
import { INDUSTRY_PACKS } from './industries'
import * as offers from './offers'
import { PACKAGE } from './package'
import { PACKAGES } from './package-for'
import { applyPackNav, applyPackPresets, applySafetyPresets } from './presets'
import { packSummary } from './summary'

/** The trade that a business is in, as every page with a console follows it: its words, views, forms and brand. */
const industry = {
  INDUSTRY_PACKS,
  PACK_CHECKLISTS,
  PACKAGES,
  PACKAGE,
  OFFERED_PACKS,
  packageInfo,
  defaultPack,
  offeredPacks,
  activePack,
  _setPack: setPack,
  packSummary,
  _term: term,
  _termText: termText,
  _termHtml: termHtml,
  _applyTerminology: applyTerminology,
  _applyPackNav: applyPackNav,
  _applyPackPresets: applyPackPresets,
  _applySafetyPresets: applySafetyPresets,
  _applyTenantBrand: applyTenantBrand,
  ...offers,
}

/**
 * Partial, because a page may run before this module has published; callers have to reckon with a
 * missing member.
 */
type Industry = Partial<typeof industry>

declare module '../../core/namespace' {
  interface Namespace extends Industry {}
}

/** The same for scripts of a deployment that aren't modules. */
const handle = {
  setPack,
  apply: applyTerminology,
  term,
  packs: INDUSTRY_PACKS,
  applyPackNav,
  packHide: offers._packHide,
  // A getter reads the namespace at each access, so a function that is set there after this module
  // ran is still found.
  get onboard() {
    return WF._showOnboarding
  },
  applyBrand: applyTenantBrand,
  applyPresets: applyPackPresets,
  docLabel: termText,
  termHtml,
  expCats: offers._packExpCats,
  checklist: offers._packChecklist,
  invoiceItems: offers._packInvoiceItems,
}

declare global {
  interface Window {
    __wrenfoldTerm?: typeof handle
  }
}

publish(industry)
window.__wrenfoldTerm = handle
