import { renderGlobalBanner } from '../business/branding'
import { appSettings } from '../business/platform-settings'
import { setupShareModal } from '../business/share/dialog'
import { followNews } from '../core/news'
import { $ } from '../core/page'
import { wireCameras } from '../core/shims'
import { openViews } from '../core/view'
import { throughout } from '../core/whole-page'
import { openWhatIsBehind } from './overview/drill-through'
import type { Permissions } from './tenant'

export interface Scope {
  /** Whose data the console shows: its `id` is the business. */
  user: { id: string; email?: string }
  perm: Permissions
}

/** Prepares every view of the console, so that each reads its data when it is first shown. */
export function wireViews({ user, perm }: Scope): void {
  // A bookmark would open them, with zeros where nothing may be read.
  const lacking = [!perm.canMoney && 'money', !perm.canPayroll && 'payroll'].filter(Boolean)
  throughout(() => {
    for (const right of lacking) {
      for (const part of document.querySelectorAll(`[data-needs="${right}"]`)) part.remove()
      for (const view of document.querySelectorAll(`[data-new-needs="${right}"]`))
        view.removeAttribute('data-new-place')
    }
  })
  const figures = $('overview-money')
  if (figures) figures.hidden = !perm.canMoney
  setupShareModal()
  appSettings().then(renderGlobalBanner)
  openViews(user.id)
  followNews(user.id)
  throughout(wireCameras)
  openWhatIsBehind()
}
