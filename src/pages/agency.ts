/*
 * Starts the agency console, after registering the areas that are fetched later. Its translations
 * are requested last and nothing waits for them.
 */
import '../styles/index.css'
import '../shell/app-shell'
import '../business'
import { initAgency } from '../partners/firm/agency'
import { laterAreas } from '../shell/areas'

laterAreas([
  () => import('../core/device'),
  () => import('../console/cancellation/survey'),
  () => import('../comms'),
  () => import('../shell/account'),
  () => import('../shell/help'),
  () => import('../shell/i18n/answer-phrases'),
])
initAgency()
import('../shell/i18n/firm')
