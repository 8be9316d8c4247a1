/*
 * Starts the page for missing addresses; translations and shell follow.
 */
import '../styles/index.css'
import { initMissing } from '../shell/missing'

initMissing()
import('../shell/i18n')
import('../shell/app-shell')
