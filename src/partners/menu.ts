/** Shows one of the views that the page holds. Its entry in the menu says so. */
export function showView(view: string): void {
  for (const section of document.querySelectorAll('#dash .view')) {
    section.classList.toggle('active', section.id === `view-${view}`)
  }
  for (const link of document.querySelectorAll<HTMLElement>('.pages [data-view]')) {
    if (link.dataset.view === view) link.setAttribute('aria-current', 'page')
    else link.removeAttribute('aria-current')
  }
}

/** Offers a view on this page. Who presses it before its code is there comes to it all the same: the address asks for it. */
export function offerHere(link: HTMLAnchorElement): void {
  link.href = `#view-${link.dataset.view}`
  link.hidden = false
}
