import '../styles/index.css'
import '../shell/app-shell'
import '../core'
import '../console'
import '../sales'
import { laterAreas } from '../console/areas'
import { initDashboard } from '../console/dashboard'

laterAreas([
  () => import('../team'),
  () => import('../shell/i18n'),
  () => import('../shell/account'),
  () => import('../shell/help'),
])
initDashboard()
