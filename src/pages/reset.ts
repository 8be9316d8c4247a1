import '../styles/index.css'
import '../console/packs/package'
import { initReset } from '../shell/sign-in/reset'

initReset()
import('../shell/i18n')
import('../shell/app-shell')
// The consoles need it next; meanwhile it brings the theme and keeps errors for support.
import('../business')
