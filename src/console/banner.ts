/*
 * Fills the banner that tells people for whom they are working. The place decides which text is
 * made, most texts read names from the database first, and the banner stays hidden until its text
 * is there. On the way the header may get the business's name, and the audit globals on window get
 * the person's own.
 */
import { logAdmin } from '../business/audit'
import { supa } from '../core/client'
import { draw, html, type Markup } from '../core/html'
import { $ } from '../core/page'
import { portions } from '../core/reading'
import { addressOf } from './address'
import { nameBusiness } from './greeting'
import { twice } from './reading'
import { OPERATORS, type Place } from './tenant'
import type { Person } from './visitor'

/**
 * Only operators see these labels, in the sentence that says as whom they are signed in.
 */
const ROLES: Record<string, string> = { super_admin: 'Super admin', worker_admin: 'Support admin', admin: 'Admin' }

/** Says above every view for whom the person works here, and puts the name of whoever acts for another business on record. */
export async function tellWhoActs(person: Person, place: Place): Promise<void> {
  const banner = $('managed-banner')
  if (!banner) return
  // Set before the text is made, because making the operator's text already writes to the audit
  // log. An agent in their own business and staff are left out, so their globals stay as they
  // were.
  if (place.as === 'operator' || (place.as === 'agent' && place.business !== person.id)) {
    window.__auditActor = person.id
    window.__auditActorName = nameOf(person)
    window.__auditRole = person.role
  }
  const text = await textFor(person, place)
  // A managed business without a text of its own still gets the banner, with the markup that the
  // page already holds.
  if (!text && !person.profile.managed) return
  if (text) draw(banner, text)
  banner.classList.toggle('operator', place.as === 'operator')
  banner.hidden = false
  // It heads every view, not the overview alone.
  banner.closest('.main')?.prepend(banner)
}

/**
 * For operators who have opened their own business and so act for nobody else.
 */
const OWN_BUSINESS = html`<i data-ic=briefcase></i>
  <p>You're in your own business.</p>
  <a href="admin.html"><i data-ic=back></i>Admin console</a>`

/**
 * The order counts: whoever acts for another business is told so first, and the last two cases are
 * left for people in their own. With no case met there is no text.
 */
function textFor(person: Person, { as, business, perm }: Place): Promise<Markup> | Markup | undefined {
  if (as === 'operator') return operatorText(person, business)
  if (as === 'agent') return agentText(person, business)
  if (as === 'staff') return staffText(person, business, perm.tier)
  if (OPERATORS.includes(person.role ?? '')) return OWN_BUSINESS
  if (person.firmRole) return ownBooksText(person.id)
}

async function operatorText(person: Person, business: string): Promise<Markup> {
  const known = await nameOfBusiness(business)
  // A name that could not be read leaves the header alone, while the banner and the log fall back
  // on "client account".
  if (known) nameBusiness(known)
  const name = known || 'client account'
  logAdmin('impersonate', 'client', business, name)
  return html`<i data-ic=shield></i>
    <p><b>YOU ARE OPERATING AS ${name.toUpperCase()}</b><br>Signed in as <b data-no-tr>${nameOf(person)}</b> (${ROLES[person.role!]}). Every change is written to their live account and recorded against your name in the audit log.</p>
    <a href="admin.html">← Leave their account</a>`
}

/**
 * Also serves staff who have clients, by way of staffText, so the person need not be an agent in
 * the business that is open.
 */
async function agentText(person: Person, business: string): Promise<Markup> {
  const read = (some: string[]) => twice(() => supa.from('profiles').select('id, business, full_name').in('id', some))
  // The ids are read in portions, all at once and together with the link back, so that a long list
  // of clients doesn't become one huge request.
  const [wayBack, ...answers] = await Promise.all([toAgentConsole(person), ...portions(person.clients!).map(read)])
  const known = answers.flatMap(({ data }) => data ?? [])
  // A client whose row didn't come back is dropped, and the count in the banner drops with it. For
  // three ids and two rows it says "2 clients linked".
  const clients = person
    .clients!.flatMap((id) => known.find((client) => client.id === id) ?? [])
    .map(({ id, business, full_name }) => ({ id, name: business || full_name || 'Client' }))
    .sort((one, other) => one.name.localeCompare(other.name))
  const shown = clients.find(({ id }) => id === business)
  if (shown) nameBusiness(shown.name)
  const further = person.businesses.map(({ client_id, business_name }) => ({
    id: client_id,
    name: business_name || 'Business',
  }))
  // For staff their own account is the employer's business: somebody employed by "firm" gets
  // "firm" here, not their own id.
  const own = (person.role === 'staff' && person.employer) || person.id
  const choices = [{ id: own, name: '🧰 My own account' }, ...further, ...clients]
  // The listener sits on the banner because the select doesn't exist yet; it is drawn only after
  // this text has been returned, and its change event bubbles up.
  $('managed-banner')!.addEventListener('change', ({ target }) => {
    const choice = target as HTMLSelectElement
    // Read before the select is set back, or the address would be that of the business already
    // open.
    const chosen = choice.value
    // Whoever comes back by the browser's button finds the page as it was left.
    choice.value = business
    window.location.assign(addressOf(chosen))
  })
  const options = choices.map(
    ({ id, name }) => html`<option value="${id}"${id === business && html` selected`}>${name}</option>`,
  )
  return html`<i data-ic=briefcase></i>
    <p><span class="pic">🏢 </span><b>Agency</b> — acting for <select aria-label="Business">${options}</select> · ${clients.length} client${clients.length !== 1 && 's'} linked. Every action is logged under your name.</p>
    ${wayBack}`
}

async function ownBooksText(me: string): Promise<Markup> {
  return html`<i data-ic=briefcase></i>
    <p><span class="pic">🏢 </span><b>Agent</b> — you're viewing your own books.</p>
    <a href="${await agentConsole(me)}.html"><i data-ic=back></i>Back to agent console</a>`
}

/**
 * The line under the greeting is set before the turn to agentText, so staff with clients get both
 * that line and the choice of businesses.
 */
async function staffText(person: Person, business: string, tier: string): Promise<Markup> {
  const name = (await nameOfBusiness(business)) || 'your team'
  const bookkeeper = tier === 'bookkeeper'
  $('greeting-sub')!.textContent = `${bookkeeper ? 'Bookkeeper' : 'Team member'} · ${name}`
  if (person.clients?.length) return agentText(person, business)
  // Only "member" is reworded; any other tier appears in the sentence as it is.
  const role = tier === 'member' ? 'team member' : tier
  return html`<i data-ic=${bookkeeper ? 'receipt' : 'users'}></i>
    <p><span class="pic">${bookkeeper ? '📒' : '👥'} </span>You're signed in as the ${role} for ${name} — you can manage only this account.</p>
    ${await toAgentConsole(person)}`
}

/** It lets in whoever has a role in a firm. Others may be linked to a client without one. */
async function toAgentConsole({ id, firmRole }: Person): Promise<Markup | false> {
  return Boolean(firmRole) && html`<a href="${await agentConsole(id)}.html"><i data-ic=back></i>Agent console</a>`
}

async function agentConsole(me: string): Promise<string> {
  // Without a row, or when the read fails, the answer is the agency page. It is a page's name
  // without its ending, which the callers add.
  const { data } = await twice(() => supa.from('agency_accounts').select('agent_type').eq('user_id', me).maybeSingle())
  return data?.agent_type === 'affiliate' ? 'affiliateagent' : 'agency'
}

/**
 * An empty business name gives way to the person's full name. Nothing comes back when the read
 * fails, so each caller has its own words ready for that.
 */
async function nameOfBusiness(id: string): Promise<string | null | undefined> {
  const { data } = await twice(() => supa.from('profiles').select('business, full_name').eq('id', id).maybeSingle())
  return data?.business || data?.full_name
}

function nameOf({ profile, email }: Person): string {
  return profile.full_name || email
}
