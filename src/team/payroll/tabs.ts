import { $ } from '../../core/page'

/** What the payroll page shows: the balances, the payments, or the rules behind them. */
export function wireTabs(): void {
  const bar = $('payroll-nav')
  if (!bar) return
  bar.addEventListener('click', onClick)
  open(bar.querySelector<HTMLElement>('[aria-pressed="true"]')!)
}

function onClick({ target }: Event): void {
  const tab = (target as Element).closest<HTMLElement>('[data-panels]')
  if (!tab) return
  open(tab)
  window.scrollTo(0, 0)
}

function open(chosen: HTMLElement): void {
  for (const tab of chosen.parentElement!.querySelectorAll<HTMLElement>('[data-panels]')) {
    tab.ariaPressed = String(tab === chosen)
    for (const id of tab.dataset.panels!.split(' ')) $(id)!.hidden = tab !== chosen
  }
}
