/*
 * Keeps the lock date of the books and the choice of modules. The settings store what is hidden
 * while a ticked box means shown, so reading and saving both turn the meaning round. Each box
 * carries the stored state as its default, and the difference from that default is what somebody
 * changed.
 */
import { settingsOf } from '../../business/settings'
import { busy } from '../../core/busy'
import { whyUnsaved } from '../../core/failure'
import { $, say } from '../../core/page'
import { followIndustry } from '../apply-settings'
import { readSettings, saveSettings } from '../settings-row'
import { settingsForm } from './form'

const form = () => $<HTMLFormElement>('mod-form')!
const boxes = () => [...form().querySelectorAll<HTMLInputElement>('[data-mod]')]

/** The day up to which nobody changes the books any more. */
export const lock = settingsForm({
  form: 'lock-form',
  message: 'lock-msg',
  settings: [{ column: 'lock_date', field: 'lock-date' }],
  saved: (_changed, { lock_date }) => (lock_date ? `Books locked on/before ${lock_date} ✓` : 'Lock cleared ✓'),
})

export function unlock(): void {
  $<HTMLInputElement>('lock-date')!.value = ''
  // Goes through the submit event, which submit() wouldn't fire, so the form saves the emptied
  // date like any other change and stores it as null.
  $<HTMLFormElement>('lock-form')!.requestSubmit()
}

export function showModules(business: string): void {
  const hidden = settingsOf(business).hidden_modules ?? []
  for (const box of boxes()) box.defaultChecked = box.checked = !hidden.includes(box.dataset.mod!)
}

export function wireModules(businessShown: () => string): void {
  form().addEventListener('submit', (event) => {
    event.preventDefault()
    busy(form().querySelector('.btn'), () => saveModules(businessShown()))
  })
}

async function saveModules(business: string): Promise<void> {
  say('mod-msg', 'Saving…')
  const changed = boxes().filter(({ checked, defaultChecked }) => checked !== defaultChecked)
  // The rest stays as others have chosen it by now.
  const read = await readSettings(business)
  if (read.error) return say('mod-msg', whyUnsaved('choice', read.error), 'err')
  const others = (settingsOf(business).hidden_modules ?? []).filter(
    (view) => !changed.some(({ dataset }) => dataset.mod === view),
  )
  // With x and y hidden, ticking x and unticking z first leaves y, then adds z. Whatever changed
  // was taken out above, so no view is listed twice.
  const hidden = [...others, ...changed.filter(({ checked }) => !checked).map(({ dataset }) => dataset.mod!)]
  const { error } = await saveSettings(business, { hidden_modules: hidden })
  if (error) return say('mod-msg', whyUnsaved('choice', error), 'err')
  // Makes the saved state the new default, or the next save would count the same boxes as changed
  // again.
  showModules(business)
  window.__hideBase = hidden
  await followIndustry()
  say('mod-msg', 'Saved ✓ — refresh to update your menu.', 'ok')
}
