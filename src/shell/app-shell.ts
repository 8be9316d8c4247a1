/** The first module of every page with a frame: import it before the core. */
import { publish } from '../core/namespace'
import { registerServiceWorker } from '../core/service-worker/register'
import { restoreAccent, setAccent } from './accent'
import { attempt } from './attempt'
import { keepFiguresWhole } from './figures'
import { setUpMenu } from './frame'
import { iconFor } from './icon-for'
import { ICONS, icon, iconize, keepIconsDrawn, mountIcons } from './icons'
import { followReleases } from './new-release'
import { keepPasswordEyes } from './password-eye'
import { listenForAppLinks, native, nativeGoogleSignIn } from './phone-shell'
import { drawMenuIcons } from './side-menu'
import { keepTablesCarded } from './tables'

const shell = { setAccent, native, icon, ICONS, iconize, mountIcons, iconFor }

declare module '../core/namespace' {
  interface Namespace extends Partial<typeof shell> {
    nativeGoogleSignIn?: typeof nativeGoogleSignIn
  }
}

publish(shell)
if (nativeGoogleSignIn) publish({ nativeGoogleSignIn })
window.__setupMenu = setUpMenu

const chores = [
  restoreAccent,
  listenForAppLinks,
  offerAddresses,
  followReleases,
  registerServiceWorker,
  drawMenuIcons,
  keepIconsDrawn,
  keepPasswordEyes,
  keepTablesCarded,
  keepFiguresWhole,
]
chores.forEach(attempt)

/** Address fields are served a moment later than the rest; without the module they are plain text. */
function offerAddresses(): void {
  void import('../core/addresses').catch(() => {})
}
