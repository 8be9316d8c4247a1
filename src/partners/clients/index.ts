import '../../styles/partners-clients.css'
import { publish } from '../../core/namespace'
import { $ } from '../../core/page'
import { startAdding } from '../firm/add'
import { startPortfolio } from '../firm/portfolio'
import { showHere } from '../tabs'

declare module '../../core/namespace' {
  interface Namespace {
    affSetupClients?: typeof affSetupClients
  }
}

let isSetUp = false

/** Shows partners who keep books as agents their clients among their own pages: what their agent console shows, too. */
export function affSetupClients(): void {
  if (isSetUp || !$('agc-list')) return
  isSetUp = true
  startPortfolio({
    mayStage: true,
    empty: 'No clients yet — add your first above.',
    suspended: 'draft',
    refuse: (why) => window.alert(why || "Couldn't change the client's stage."),
  })
  startAdding()
  const own = document.querySelector<HTMLAnchorElement>('.pages [aria-current]')
  showHere([$<HTMLAnchorElement>('tab-clients')!, ...(own ? [own] : [])])
}

publish({ affSetupClients })
