/*
 * Reads a partner's brand into the form and saves what they change. `affLoadBrand` fills the
 * fields and ties `save` to the button; `save` sends the changes against `stored` and then makes
 * the new values the base for the next press. The disabled fieldset doubles as the sign that
 * nothing has been read yet, so the page has to start with it disabled.
 */
import { busy } from '../../core/busy'
import { changesTo } from '../../core/changes'
import { supa } from '../../core/client'
import { whyUnsaved } from '../../core/failure'
import { html } from '../../core/html'
import { publish } from '../../core/namespace'
import { $, say } from '../../core/page'
import { personOnDevice } from '../../core/person'
import { loadPicture } from '../../core/picture'
import { outdated } from '../texts'

declare module '../../core/namespace' {
  interface Namespace {
    affLoadBrand?: typeof affLoadBrand
  }
}

const SAVED = 'Saved ✓ — live for every client you refer.'
const NO_LOGO =
  'Only the logo doesn’t show: its address is wrong, or Wrenfold doesn’t take pictures from that site yet. Ask us below.'

const field = (id: string) => $<HTMLInputElement>(id)!

/** What is stored, as far as this page knows. */
let stored: Partial<Record<'p_name' | 'p_logo' | 'p_color', string>> = {}

/** The brand that the partner's clients see while they have none themselves. Read once: what somebody types stays. */
export async function affLoadBrand(): Promise<void> {
  const fields = $<HTMLFieldSetElement>('ab-fields')!
  // Enabled fields mean that the brand was read before, and reading it again would overwrite what
  // somebody is typing. The read also waits until the form stands in an active view.
  if (!fields.disabled || !fields.closest('.active')) return
  const { data, error } = await supa
    .from('affiliate_profiles')
    .select('brand_name, brand_logo_url, brand_color')
    .eq('user_id', personOnDevice()?.id ?? '')
    .maybeSingle()
  // After a failure the fields stay disabled, which is also what lets “Try again” past the check
  // above. A partner without a profile row gives no error, only null data, and so gets a form with
  // empty texts.
  fields.disabled = error !== null
  if (error) return offerAgain()
  say('ab-msg')
  stored = { p_name: data?.brand_name ?? '', p_logo: data?.brand_logo_url ?? '', p_color: data?.brand_color ?? '' }
  field('ab-name').value = stored.p_name!
  field('ab-logo').value = stored.p_logo!
  // Without a stored colour the field keeps the value it already has.
  if (stored.p_color) field('ab-color').value = stored.p_color
  // Assigning `onclick` replaces an earlier handler, so one press never saves twice.
  $('ab-save')!.onclick = () => busy($('ab-save'), save)
}

/** What is stored isn't known, so nothing is saved over it. */
function offerAgain(): void {
  say('ab-msg', html`Your brand couldn’t be read. <button type="button" class="mini">Try again</button>`, 'err')
  const button = $('ab-msg')!.querySelector('button')!
  button.addEventListener('click', () => busy(button, affLoadBrand))
}

async function save(): Promise<void> {
  const name = field('ab-name').value.trim()
  const logo = field('ab-logo').value.trim()
  say('ab-msg', 'Saving…')
  const brand = { p_name: name, p_logo: logo, p_color: field('ab-color').value }
  const { error } = await supa.rpc('set_affiliate_brand', changesTo(stored, brand))
  // `stored` is left alone after a failure, so the next press is again compared with the last
  // values known to be saved.
  if (error) return say('ab-msg', outdated(error) || whyUnsaved('brand', error, '“Save brand”'), 'err')
  stored = brand
  // Without a name the function ends here, and the logo isn't tried.
  if (!name) return say('ab-msg', 'Saved. Without a name your clients see Wrenfold’s own brand.')
  say('ab-msg', SAVED, 'ok')
  // Their pages open pictures of the same sites as this one.
  if (logo) await loadPicture(logo).catch(() => say('ab-msg', `${SAVED} ${NO_LOGO}`))
}

publish({ affLoadBrand })
