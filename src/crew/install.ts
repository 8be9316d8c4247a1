import { makeButton } from '../core/label'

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
