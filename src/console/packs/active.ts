import { INDUSTRY_PACKS, packNamed } from './industries'
import type { IndustryPack } from './industry-pack'
import { PACKAGE } from './package'
import { PACKAGES, type Package } from './package-for'

export const OFFERED_PACKS = [...packageInfo().packs]

let active = defaultPack()

export function packageInfo(): Package {
  return PACKAGES[PACKAGE] ?? PACKAGES.trade!
}

export function defaultPack(): string {
  const { def } = packageInfo()
  return packNamed(def) ? def : 'trade'
}

/** The industries that can be chosen here; at least one. */
export function offeredPacks(): string[] {
  const offered = OFFERED_PACKS.filter(packNamed)
  return offered.length ? offered : [defaultPack()]
}

export function activePack(): string {
  return active
}

/** Makes it the page's industry. What is on the screen changes only when wording, menu and forms are applied again. */
export function setPack(code?: string | null): void {
  active = code && packNamed(code) ? code : defaultPack()
}

export function currentPack(): IndustryPack {
  return INDUSTRY_PACKS[active]!
}
