import '../styles/index.css'
import '../shell/app-shell'
import '../business'
import '../console'
import '../sales'
import '../books/section-toolbars'
import { initDashboard } from '../console/dashboard'
import { laterAreas } from '../shell/areas'
import '../business/locale'

// A new area is added here, by its index.ts. Areas below are loaded when the first screen stands, or as soon as somebody
// opens another view. What they declare with `view()` and `publish()` joins the page by itself.
laterAreas([
  () => import('../core/sync'),
  () => import('../core/device'),
  () => import('../core/addresses/streets'),
  () => import('../console/later'),
  () => import('../print'),
  () => import('../books'),
  () => import('../sales/estimates'),
  () => import('../safety/office'),
  () => import('../team'),
  () => import('../service'),
  () => import('../crew/tasks/office'),
  () => import('../warehouse/office'),
  () => import('../marketplace'),
  () => import('../comms'),
  () => import('../shell/account'),
  () => import('../shell/help'),
  () => import('../shell/i18n/answer-phrases'),
])
initDashboard()
import('../shell/i18n/office')
