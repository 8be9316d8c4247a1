/*
 * Opens the driver app first; translations and shell follow without being awaited.
 */
import '../styles/index.css'
import { openDriverApp } from '../warehouse/driver/app'

openDriverApp()
import('../shell/i18n')
import('../shell/app-shell')
