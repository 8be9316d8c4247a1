import { portal } from '../core/namespace'
import { $ } from '../core/page'
import type {} from '../shell/frame'
import { fetchLaterAreas } from './areas'

declare module '../core/namespace' {
  interface Portal {
    initDashboard?: typeof initDashboard
  }
}

/** Opens the business console. */
export async function initDashboard(): Promise<void> {
  $('loading')!.hidden = true
  $('content')!.hidden = false
  window.__setupMenu?.()
  await fetchLaterAreas()
}

portal.initDashboard = initDashboard
