import { html, type Markup } from '../core/html'
import { showModal } from '../core/modal'
import { publish, WF } from '../core/namespace'
import { $ } from '../core/page'
import { topicsFor } from './help-topics'

declare module '../core/namespace' {
  interface Namespace {
    openHelp?: typeof openHelp
  }
}
publish({ openHelp })
addButton()

/** Short answers to what most often goes wrong for this person, and the one way to reach somebody. */
export function openHelp(): void {
  if (document.querySelector('.help-sheet')) return
  showModal(sheet(WF.SUPPORT_EMAIL))
}

function sheet(address: string): Markup {
  return html`<section class="sheet help-sheet">
    <header><h2>Help</h2><button type="button" class="btn bare" data-cancel autofocus aria-label="Close">×</button></header>
    <p>The things that most often go wrong, and how to fix them.</p>
    ${topicsFor(viewer()).map(({ q, a }) => html`<details><summary>${q}</summary><div>${a}</div></details>`)}
    <section>
      <h3>Still stuck?</h3>
      <p>Write to <a href="mailto:${address}?subject=Wrenfold%20help">${address}</a>. We are a small team that answers its own e-mail; nobody is routed through a call centre. Weekdays, Pacific time.</p>
      <p><small>Tell us what you were doing when it went wrong.</small></p>
    </section>
  </section>`
}

function viewer(): 'owner' | 'worker' {
  return /worker/i.test(window.location.pathname) || window.__meRole?.toLowerCase() === 'worker' ? 'worker' : 'owner'
}

function addButton(): void {
  // Nobody is stuck yet at the doors, and the button would compete with the one that signs in.
  const { pathname } = window.location
  if (/\/(index(\.html)?)?$|worker-login/.test(pathname) || $('wf-help')) return
  const button = document.createElement('button')
  button.type = 'button'
  button.id = 'wf-help'
  button.className = 'no-print'
  button.setAttribute('aria-label', 'Help')
  button.textContent = '?'
  button.addEventListener('click', openHelp)
  // The top bar has room for it; floating it would cover what people press on a phone.
  const neighbour = $('menu-toggle') ?? document.querySelector('.app-bar .sf-langslot')
  if (neighbour) neighbour.before(button)
  else document.body.append(button)
}
