import '../styles/index.css'
import '../shell/app-shell'
import '../business'
import { initDeliveriesApp } from '../console/apps/field'
import { laterAreas } from '../shell/areas'

// What the views need. It is fetched once somebody is signed in.
laterAreas([
  () => import('../core/device'),
  () => import('../print'),
  () => import('../comms'),
  () => import('../shell/help'),
  () => import('../shell/i18n/answer-phrases'),
  () => import('../warehouse/deliveries'),
])
initDeliveriesApp()
import('../shell/i18n/office')
