import '../styles/index.css'
import '../shell/app-shell'
import '../business'
import '../console'
import '../sales'
import '../books/section-toolbars'
import { initDashboard } from '../console/dashboard'
import { laterAreas } from '../shell/areas'
import '../shell/locale'

// The first view does without these. They come once it stands, or with the first view that needs them.
laterAreas([
  () => import('../core/sync'),
  () => import('../core/device'),
  () => import('../core/addresses/streets'),
  () => import('../console/later'),
  () => import('../print'),
  () => import('../safety'),
  () => import('../team'),
  () => import('../shell/account'),
  () => import('../shell/help'),
])
initDashboard()
import('../shell/i18n')
