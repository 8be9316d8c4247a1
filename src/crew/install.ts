import { draw } from '../core/html'
import { pictured } from '../core/label'

/** What browsers send when a page may become an app on the phone. */
interface InstallOffer extends Event {
  prompt(): Promise<unknown>
}

const STAYS = 14_000

/** Offers to install the app once, at the foot of the page, and leaves again by itself. */
export function offerInstallation(): void {
  window.addEventListener('beforeinstallprompt', (event) => {
    event.preventDefault()
    if (document.getElementById('pwa-install')) return
    const button = document.createElement('button')
    Object.assign(button, { id: 'pwa-install', type: 'button', className: 'btn' })
    draw(button, pictured('📲 Install app'))
    button.addEventListener('click', () => {
      button.remove()
      void (event as InstallOffer).prompt()
    })
    document.body.append(button)
    setTimeout(() => button.remove(), STAYS)
  })
  window.addEventListener('appinstalled', () => document.getElementById('pwa-install')?.remove())
}
