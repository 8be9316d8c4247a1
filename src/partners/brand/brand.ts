import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { whyUnsaved } from '../../core/failure'
import { html } from '../../core/html'
import { publish } from '../../core/namespace'
import { $, say } from '../../core/page'
import { personOnDevice } from '../../core/person'
import { outdated } from '../texts'

declare module '../../core/namespace' {
  interface Namespace {
    affLoadBrand?: typeof affLoadBrand
  }
}

const field = (id: string) => $<HTMLInputElement>(id)!

/** The brand that the partner's clients see while they have none themselves. Read once: what somebody types stays. */
export async function affLoadBrand(): Promise<void> {
  const fields = $<HTMLFieldSetElement>('ab-fields')!
  if (!fields.disabled || !fields.closest('.active')) return
  const { data, error } = await supa
    .from('affiliate_profiles')
    .select('brand_name, brand_logo_url, brand_color')
    .eq('user_id', personOnDevice()?.id ?? '')
    .maybeSingle()
  fields.disabled = error !== null
  if (error) return offerAgain()
  say('ab-msg')
  field('ab-name').value = data?.brand_name ?? ''
  field('ab-logo').value = data?.brand_logo_url ?? ''
  if (data?.brand_color) field('ab-color').value = data.brand_color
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
  say('ab-msg', 'Saving…')
  const { error } = await supa.rpc('set_affiliate_brand', {
    p_name: name,
    p_logo: field('ab-logo').value.trim(),
    p_color: field('ab-color').value,
  })
  if (error) say('ab-msg', outdated(error) || whyUnsaved('brand', error, '“Save brand”'), 'err')
  else if (name) say('ab-msg', 'Saved ✓ — live for every client you refer.', 'ok')
  else say('ab-msg', 'Saved. Without a name your clients see Wrenfold’s own brand.')
}

publish({ affLoadBrand })
