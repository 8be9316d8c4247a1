import '../styles/index.css'
import '../console/packs/package'
import '../core/addresses/streets'
import { drawn } from '../core/pause'
import '../shell/sign-in/hand-over'
import '../shell/referral'
import '../shell/conversion'
import { initAuth } from '../shell/sign-in/business'

initAuth()
drawn().then(() => {
  import('../shell/i18n')
  import('../shell/app-shell')
  // The consoles need it next; meanwhile it brings the theme and keeps errors for support.
  import('../business')
})
