import '../styles/index.css'
import '../shell/app-shell'
import '../business'
import '../core/sync'
import '../core/device'
import '../console/packs'
import '../crew'
import '../safety'
import { offerInstallation } from '../crew/install'
import { initWorker } from '../crew/start'
import { laterAreas } from '../shell/areas'

// A new area is added here, by its index.ts. Areas below are loaded when the clock stands, or as soon as somebody opens
// another view. What they declare with `view()` and `publish()` joins the page by itself.
laterAreas([
  () => import('../crew/lead'),
  () => import('../crew/pay'),
  () => import('../safety/crew'),
  () => import('../crew/tasks'),
  () => import('../warehouse/crew'),
  () => import('../console/work-types'),
  () => import('../print'),
  () => import('../sales/app-custpicker'),
  () => import('../service/my-day'),
  () => import('../service/crew'),
  () => import('../comms'),
  () => import('../shell/account'),
  () => import('../shell/help'),
])
initWorker()
offerInstallation()
import('../shell/i18n')
