import { businessName } from '../business/people/names'
import type { SettingsRow } from '../business/settings'
import { supa } from '../core/client'
import { html, type Markup } from '../core/html'
import { contactLines } from './documents/parts'

type Settings = Partial<SettingsRow>

/** How a business names itself on its papers. It belongs to the document that asked for it. */
export interface Letterhead {
  name: string
  header: Markup
  settings: Settings
}

export async function letterhead(business: string | null | undefined): Promise<Letterhead> {
  const settings = await readSettings(business)
  const name = settings.business_name || settings.brand_name || (await businessName(business)) || 'Wrenfold'
  return { name, header: headerOf(name, settings), settings }
}

/** Crew members may not read the settings themselves; their employer's are answered by a procedure. */
async function readSettings(business: string | null | undefined): Promise<Settings> {
  const { data } = await supa.from('client_settings').select('*').eq('client_id', business!).maybeSingle()
  if (data) return data
  const { data: employer } = await supa.rpc('my_employer_settings')
  return employer?.client_id ? employer : {}
}

function headerOf(name: string, settings: Settings): Markup {
  const { brand_logo_url: logo, brand_logo_align: align } = settings
  const contact = contactLines(settings)
  const side = { center: 'margin-left:auto;margin-right:auto', right: 'margin-left:auto' }[align ?? '']
  // Some of these documents travel by mail, where no stylesheet follows.
  return html`${logo && html`<img src="${logo}" alt="logo" style="display:block;max-height:80px;max-width:260px;margin-bottom:6px;${side}">`}${
    logo ? html`<div class="bizname" data-no-tr>${name}</div>` : html`<h1 data-no-tr>${name}</h1>`
  }${contact && html`<div class="bizaddr" data-no-tr>${contact}</div>`}`
}
