/*
 * Lets a business choose its industry and applies the choice to the running console. The code is
 * saved first, and the pack is switched only when that worked, so a refused save leaves words and
 * views as they were.
 */
import { settingsOf } from '../../business/settings'
import { whyUnsaved } from '../../core/failure'
import { draw, html } from '../../core/html'
import { lacksColumn } from '../../core/missing-column'
import { $, say } from '../../core/page'
import { followIndustry } from '../apply-settings'
import { defaultPack, offeredPacks, setPack } from '../packs/active'
import { packNamed } from '../packs/industries'
import { saveSettings } from '../settings-row'
import { withoutPane } from './sections'

const picker = () => $<HTMLSelectElement>('set-industry')

/** Offers the industries; where there is no choice, nothing is asked. */
export function offerIndustries(business: string): void {
  const packs = offeredPacks()
  if (packs.length < 2) {
    withoutPane($('t-org-industry'))
    return
  }
  draw(
    picker(),
    html`${packs.map((code) => html`<option value="${code}">${packNamed(code)!.emoji} ${packNamed(code)!.name}</option>`)}`,
  )
  // Comes after the drawing, because a select can't take a value that it has no option for yet.
  picker()!.value = settingsOf(business).industry_pack || defaultPack()
}

/** Gives the console the words, views and forms of the chosen industry at once. */
export async function changeIndustry(business: string): Promise<void> {
  const code = picker()!.value
  say('set-industry-msg', 'Saving…')
  const { error } = await saveSettings(business, { industry_pack: code })
  if (error) {
    // A failed save leaves the remembered settings untouched, so they still hold the former code.
    // The select returns to it and agrees again with what the console is using.
    picker()!.value = settingsOf(business).industry_pack || defaultPack()
    const isOld = lacksColumn(error) || error.message.includes('industry_pack')
    const reason = isOld
      ? 'Needs the industry-pack migration first (migration-industry-pack.sql).'
      : whyUnsaved('industry', error)
    return say('set-industry-msg', reason, 'err')
  }
  setPack(code)
  await followIndustry()
  const name = packNamed(code)?.name ?? code
  say('set-industry-msg', `Saved ✓ — the app now speaks “${name}” and shows the views that fit.`, 'ok')
}
