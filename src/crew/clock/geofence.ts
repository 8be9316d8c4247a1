import { geoDistM } from '../../core/device/position'
import type { Point } from '../../core/point'
import type { Site } from '../context'

export interface SiteCheck {
  /** Whole metres to the job's pin; null when either place isn't known. */
  distance: number | null
  radius: number
  offSite: boolean
}

/** How far somebody is from a job. Without a position nobody counts as off site. */
export function checkSite(site: Site | undefined, position: Point | null, usualRadius: number): SiteCheck {
  const radius = site?.radius ?? usualRadius
  const distance = geoDistM(position?.lat, position?.lng, site?.lat, site?.lng)
  return { distance, radius, offSite: distance !== null && distance > radius }
}
