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

// The clock does without these. They come once it stands, or with the first view that needs them.
laterAreas([
  () => import('../crew/lead'),
  () => import('../crew/pay'),
  () => import('../print'),
  () => import('../sales/app-custpicker'),
  () => import('../shell/account'),
  () => import('../shell/help'),
])
initWorker()
offerInstallation()
import('../shell/i18n')
