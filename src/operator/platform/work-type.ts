/*
 * Lets the operator set the industry of a business from a small form, and turns industry codes
 * into names for others to use. Opening the tab fills the two selects; submitting checks the
 * choice, makes the remote call, reports in the form and leaves an audit entry.
 */
import { logAdmin } from '../../business/audit'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { draw, html } from '../../core/html'
import { WF } from '../../core/namespace'
import { $, say } from '../../core/page'
import { offerBusinesses } from '../accounts'

/** One that nobody knows any more goes by its code. */
export function workTypeName(code: string): string {
  // Without the list of names the Map is empty, and every code stands for itself.
  return new Map(WF._packNames?.()).get(code) ?? code
}

/** The same without a picture, for a sentence. */
export function plainWorkType(code: string): string {
  const { INDUSTRY_PACKS = {} } = WF
  // Asks for an own property, so that a code like "constructor" doesn't find what objects inherit.
  // A pack with an empty name also falls back to its code.
  return (Object.hasOwn(INDUSTRY_PACKS, code) && INDUSTRY_PACKS[code]!.name) || code
}

const client = () => $<HTMLSelectElement>('vgrant-client')!
const pack = () => $<HTMLSelectElement>('vgrant-pack')!

export function offerWorkTypes(): void {
  offerBusinesses('vgrant-client', 'Select a business…')
  // Runs at each opening of the tab, but the packs are drawn once, which keeps the choice made
  // before. If their names weren't available, the select is still empty and the next opening tries
  // again.
  if (pack().options.length > 0) return
  draw(pack(), html`${WF._packNames?.().map(([code, name]) => html`<option value="${code}">${name}</option>`)}`)
}

/** Gives a business another industry, without anybody having asked for it. */
export function wireWorkType(): void {
  $('vgrant-form')!.addEventListener('submit', (event) => {
    // Otherwise the browser would submit the form itself and load the page anew.
    event.preventDefault()
    void busy($('vgrant-apply'), apply, 'Applying…')
  })
}

async function apply(): Promise<void> {
  const { value: id, selectedOptions } = client()
  if (!id) return say('vgrant-msg', 'Pick a business first.', 'err')
  // Both names are taken before the request, so the message tells what was sent even if the
  // selects change while it runs.
  const business = selectedOptions[0]!.text
  const name = plainWorkType(pack().value)
  const { error } = await supa.rpc('admin_set_client_vertical', { p_client: id, p_pack: pack().value })
  if (error) return say('vgrant-msg', `Couldn't apply: ${explain(error.message)}`, 'err')
  say('vgrant-msg', `✓ ${business} set to ${name} — they'll see it on next load.`, 'ok')
  // Written after success alone and not waited for: a slow audit entry doesn't hold up the form.
  void logAdmin('set_vertical', 'client', id, name)
}
