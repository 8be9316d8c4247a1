/*
 * Holds the packs by code and looks them up for codes of unknown origin.
 */
import type { IndustryPack } from '../industry-pack'
import { cleaning } from './cleaning'
import { gc } from './gc'
import { homecare } from './homecare'
import { landscaping } from './landscaping'
import { security } from './security'
import { trade } from './trade'

/** In the order in which lists name them. */
export const INDUSTRY_PACKS: Record<string, IndustryPack> = { trade, gc, cleaning, landscaping, homecare, security }

/**
 * Only own keys count: 'toString' gives undefined, not the function that objects inherit.
 */
export function packNamed(code: unknown): IndustryPack | undefined {
  return typeof code === 'string' && Object.hasOwn(INDUSTRY_PACKS, code) ? INDUSTRY_PACKS[code] : undefined
}
