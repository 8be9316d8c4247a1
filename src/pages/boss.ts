/*
 * Starts the console of the platform's owner. The operator's marketplace and referral areas are
 * registered as functions beforehand, and the office translations are requested last without being
 * awaited.
 */
import '../styles/index.css'
import '../shell/app-shell'
import '../business'
import { initBoss } from '../operator/boss'
import { laterAreas } from '../shell/areas'

// What the views need once the platform's owner is signed in.
laterAreas([
  () => import('../core/device'),
  () => import('../console/packs'),
  () => import('../marketplace/connection-fees/operator'),
  () => import('../marketplace/operator/market'),
  () => import('../marketplace/referrals/operator'),
  () => import('../comms'),
  () => import('../shell/account'),
  () => import('../shell/help'),
])
initBoss()
import('../shell/i18n/office')
