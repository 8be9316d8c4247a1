import { makeButton } from '../core/label'
import { keep, recall } from '../core/memory'
import { toast } from '../core/toast'

/** What browsers send when a page may become an app on the phone. */
interface InstallOffer extends Event {
  prompt(): Promise<unknown>
}

const STAYS = 14_000
const TOLD = 'wf_told_http'

/** Offers to install the app once, at the foot of the page, and leaves again by itself. */
export function offerInstallation(): void {
  if (!window.isSecureContext) tellOfHttp()
  window.addEventListener('beforeinstallprompt', (event) => {
    event.preventDefault()
    if (document.getElementById('pwa-install')) return
    const button = makeButton('📲 Install app', 'btn')
    button.id = 'pwa-install'
    button.addEventListener('click', () => {
      button.remove()
      void (event as InstallOffer).prompt()
    })
    document.body.append(button)
    setTimeout(() => button.remove(), STAYS)
  })
  window.addEventListener('appinstalled', () => document.getElementById('pwa-install')?.remove())
}

/** Once a device. The clock works all the same; what doesn't is said again where somebody wants it. */
function tellOfHttp(): void {
  if (recall(TOLD)) return
  keep(TOLD, '1')
  toast(
    'This page came over http. The time clock works, but browsers keep three things for https addresses: opening the ' +
      'app without signal, your location and the camera. Ask your office for the https address.',
  )
}
