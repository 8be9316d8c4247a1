/*
 * Starts the trade app on top of the shell, the business modules and the customer picker, which
 * are loaded at once. The other areas are registered as functions before `initTradeApp` runs, and
 * the office translations are requested last without being awaited.
 */
import '../styles/index.css'
import '../shell/app-shell'
import '../business'
import '../sales/app-custpicker'
import { initTradeApp } from '../console/apps/field'
import { laterAreas } from '../shell/areas'

// What the views need. It is fetched once somebody is signed in.
laterAreas([
  () => import('../core/sync'),
  () => import('../core/device'),
  () => import('../business/locale'),
  () => import('../core/addresses/streets'),
  () => import('../console/activity'),
  () => import('../console/work-types'),
  () => import('../print'),
  () => import('../safety/office'),
  () => import('../team'),
  () => import('../crew/tasks/office'),
  () => import('../warehouse/office'),
  () => import('../comms'),
  () => import('../shell/help'),
  () => import('../shell/i18n/answer-phrases'),
])
initTradeApp()
import('../shell/i18n/office')
