/*
 * Starts the books app on top of the shell and the business modules. The list of later areas is
 * registered before `initBooksApp` runs, and each entry is a function, so its import begins only
 * when that function is called.
 */
import '../styles/index.css'
import '../shell/app-shell'
import '../business'
import { initBooksApp } from '../console/apps/books'
import { laterAreas } from '../shell/areas'

// What the views need. It is fetched once somebody is signed in.
laterAreas([
  () => import('../core/sync'),
  () => import('../core/device'),
  () => import('../core/addresses/streets'),
  () => import('../console/later'),
  () => import('../console/home/charts'),
  () => import('../console/home/budget-alerts'),
  () => import('../print'),
  () => import('../books'),
  () => import('../sales'),
  () => import('../sales/estimates'),
  () => import('../books/section-toolbars'),
  () => import('../comms'),
  () => import('../shell/help'),
  () => import('../shell/i18n/answer-phrases'),
])
initBooksApp()
import('../shell/i18n/office')
