import '../styles/index.css'
import '../console/packs/package'
import { initWorkerAuth } from '../shell/sign-in/crew'

initWorkerAuth()
import('../shell/i18n')
import('../shell/app-shell')
// The consoles need it next; meanwhile it brings the theme and keeps errors for support.
import('../business')
