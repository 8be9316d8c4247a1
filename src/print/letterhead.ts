import { readBusinessName } from '../business/people/names'
import type { SettingsRow } from '../business/settings'
import { supa } from '../core/client'
import { isConnectionLost } from '../core/failure'
import { html, type Markup } from '../core/html'
import { contactLines } from './documents/parts'

type Settings = Partial<SettingsRow>

/** How a business names itself on its papers. It belongs to the document that asked for it. */
export interface Letterhead {
  name: string
  header: Markup
  settings: Settings
}

/** It fails when there is no signal: a paper that lacks its sender would name us. */
export async function letterhead(business: string | null | undefined): Promise<Letterhead> {
  const settings = await readSettings(business)
  const name = settings.business_name || settings.brand_name || (await nameOf(business)) || 'Wrenfold'
  return { name, header: headerOf(name, settings), settings }
}

/** Crew members may not read the settings themselves; their employer's are answered by a procedure. A former one has others. */
async function readSettings(business: string | null | undefined): Promise<Settings> {
  const { data, error } = await supa.from('client_settings').select('*').eq('client_id', business!).maybeSingle()
  if (data) return data
  if (error) unlessLost(error)
  const { data: employer, error: refusal } = await supa.rpc('my_employer_settings')
  if (refusal) unlessLost(refusal)
  return employer?.client_id && (!business || employer.client_id === business) ? employer : {}
}

const nameOf = (business: string | null | undefined) => readBusinessName(business).catch(unlessLost)

/** What somebody may not read is as good as not there. */
function unlessLost({ message }: { message: string }): void {
  if (isConnectionLost(message)) throw new Error(message)
}

function headerOf(name: string, settings: Settings): Markup {
  const { brand_logo_url: logo, brand_logo_align: align } = settings
  const contact = contactLines(settings)
  const side = { center: 'margin-left:auto;margin-right:auto', right: 'margin-left:auto' }[align ?? '']
  // Some of these documents travel by mail, where no stylesheet follows.
  return html`${logo && html`<img src="${logo}" alt="logo" style="display:block;max-height:80px;max-width:260px;margin-bottom:6px;${side}">`}${
    logo ? html`<div class="bizname" data-no-tr>${name}</div>` : html`<h1 data-no-tr>${name}</h1>`
  }${contact && html`<div class="bizaddr">${contact}</div>`}`
}
