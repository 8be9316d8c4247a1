/*
 * Starts the admin console on top of the shell and the business modules. The later areas are
 * handed over as functions, so listing them here doesn't fetch them.
 */
import '../styles/index.css'
import '../shell/app-shell'
import '../business'
import { initAdmin } from '../operator/admin'
import { laterAreas } from '../shell/areas'

// What the views need once somebody who may be here is signed in.
laterAreas([
  () => import('../core/device'),
  () => import('../core/addresses/streets'),
  () => import('../console/work-types'),
  () => import('../print'),
  () => import('../sales'),
  () => import('../sales/estimates'),
  () => import('../books'),
  () => import('../books/section-toolbars'),
  () => import('../team'),
  () => import('../crew/tasks/office'),
  () => import('../safety/office'),
  () => import('../warehouse/materials'),
  () => import('../comms'),
  () => import('../shell/account'),
  () => import('../shell/help'),
])
// Comes after `laterAreas`, so the list is registered before the console starts.
initAdmin()
import('../shell/i18n/office')
