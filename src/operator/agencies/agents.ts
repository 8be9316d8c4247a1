/*
 * Shows which accounts are bookkeeping agents and which clients they are linked to, and lets an
 * operator add or end both. One read fetches both tables, so agents.load() after either form
 * refreshes them together. The account pickers fill the names map as they search, and the form
 * handlers take names from it for their messages and the audit log. Row buttons arrive through
 * respond, the two forms through onSubmit.
 */
import { logAdmin } from '../../business/audit'
import { offerChoices } from '../../core/choices'
import { supa } from '../../core/client'
import { textIn } from '../../core/controls'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { draw, html } from '../../core/html'
import { stored } from '../../core/lists/portions'
import { $, say } from '../../core/page'
import { onSubmit } from '../../core/submit'
import { toast } from '../../core/toast'
import { view } from '../../core/view'
import { lazyView } from '../../core/views'
import { accountLabel } from '../accounts'

/**
 * The answer of admin_agents, cast in read without a check, so a change to that procedure only
 * shows at run time. An agent's id is the one that admin_remove_agent takes, while a link's id is
 * that of the agency_relationships row, by which unlink deletes.
 */
interface Agents {
  agents: { id: string; name: string; clients: number }[]
  links: { id: string; bookkeeper: string; client: string }[]
}

const agents = view<Agents>({
  id: 'agents',
  ofRecord: true,
  unread: 'The agents could not be loaded.',
  async read() {
    const { data, error } = await supa.rpc('admin_agents')
    // Supabase hands an error back instead of throwing it, so without this line a failed read
    // would pass on null data as if it were a list.
    if (error) throw new Error(error.message)
    return data as unknown as Agents
  },
  draw({ agents, links }) {
    const nobody = html`<tr><td colspan="3">No agents yet.</td></tr>`
    draw(
      $('agent-list'),
      agents.length
        ? html`${agents.map(
            ({
              id,
              name,
              clients,
            }) => html`<tr data-id="${id}"><td class="ac-title"><b data-no-tr>${name}</b>${clients === 0 && html`<br><small>no clients yet</small>`}</td>
              <td class="num" data-label="Clients">${clients}</td>
              <td><div class="acts"><button type="button" class="mini danger" data-do="removeAgent">Remove</button></div></td></tr>`,
          )}`
        : nobody,
    )
    const none = html`<tr><td colspan="3">No agency links yet.</td></tr>`
    draw(
      $('agency-list'),
      links.length
        ? html`${links.map(
            ({
              id,
              bookkeeper,
              client,
            }) => html`<tr data-id="${id}"><td class="ac-title" data-no-tr><b>${bookkeeper}</b></td>
              <td data-label="Manages client" data-no-tr>${client}</td>
              <td><div class="acts"><button type="button" class="mini danger" data-do="unlink">Unlink</button></div></td></tr>`,
          )}`
        : none,
    )
  },
  respond: {
    // The dialog needs the name and the number of clients, so the whole agent is looked up. The !
    // relies on the id coming from a row that was drawn from the same data.
    removeAgent: (id, all) => removeAgent(all.agents.find((agent) => agent.id === id)!),
    async unlink(id) {
      const question = { title: 'Unlink this bookkeeper from the client?', okText: 'Remove', danger: true }
      // Cancelling ends with undefined. Past this point the answer is true, also when the deletion
      // failed and a toast said so.
      if (!(await openDialog(question))) return
      const { error } = await supa.from('agency_relationships').delete().eq('id', id)
      if (error) toast(`Couldn't unlink: ${explain(error.message)}`)
      return true
    },
  },
})

/** Who keeps the books of others, and of whom. */
export function startAgents(): void {
  // The pickers are filled when the list is first wanted and are not awaited, so a slow or failing
  // one doesn't hold up the tables.
  lazyView('agent-list', () => {
    // A select that couldn't be filled says so itself.
    for (const select of ['agent-select', 'agency-bk', 'agency-cl']) offerAccounts(select).catch(console.warn)
    return agents.open('')
  })
  onSubmit('agent-form', makeAgent)
  onSubmit('agency-form', link)
}

const accounts = stored<{ id: string; name: string; role: string | null; email: string | null }>('list_accounts')

/** What the accounts offered are called, without the role that tells them apart. */
const names = new Map<string, string>()

/** Everybody but the crews can keep books or have them kept. */
function offerAccounts(select: string): Promise<void> {
  return offerChoices($<HTMLSelectElement>(select), {
    label: 'Accounts',
    none: 'Choose an account…',
    async find(search, most) {
      const { rows } = await accounts('', { search, most })
      return rows.map(({ id, name, role, email }) => {
        // Kept on the side while the choices are listed, because the form later yields only the id
        // of what was chosen.
        names.set(id, name)
        return { id, name: accountLabel({ name, role }), facts: [email] }
      })
    },
    nameOf: async (id) => (await accounts('', { id, most: 1 })).rows[0]?.name ?? null,
  })
}

function chosen(select: string): { id: string; name: string } {
  const id = textIn(select)
  // An id that no search has put into the map goes by "Account". That touches only messages and
  // the audit log, as the changes themselves go by id.
  return { id, name: names.get(id) ?? 'Account' }
}

async function makeAgent(): Promise<void> {
  const { id, name } = chosen('agent-select')
  if (!id) return say('agent-msg', 'Pick an account.', 'err')
  const { error } = await supa.from('profiles').update({ is_agency: true }).eq('id', id)
  // Returning here keeps a failed update out of the audit log.
  if (error) return say('agent-msg', explain(error.message), 'err')
  say('agent-msg', `✓ ${name} is now a bookkeeping agent — they get the Agent console at next login.`, 'ok')
  void logAdmin('make_agent', 'agent', id, name)
  await agents.load()
}

/** The books of its clients would otherwise stay open to whoever is no agent any more. */
async function removeAgent({ id, name, clients }: Agents['agents'][number]): Promise<boolean> {
  // 1 gives "1 client", 3 gives "3 clients"; the dialog uses the words twice, but only if there
  // are clients.
  const linked = `${clients} ${clients === 1 ? 'client' : 'clients'}`
  const answer = await openDialog({
    title: 'Remove agent status from this account?',
    note: clients
      ? `${name} stays linked to ${linked} and can go on opening their books, unless you end that, too.`
      : undefined,
    fields: clients ? [{ name: 'unlink', type: 'checkbox', label: `Unlink them from ${linked}`, value: true }] : [],
    okText: 'Remove',
    danger: true,
  })
  if (!answer) return false
  // An agent without clients gets no checkbox, so the comparison with true sends false instead of
  // undefined.
  const { error } = await supa.rpc('admin_remove_agent', { p_agent: id, p_unlink: answer.unlink === true })
  if (error) toast(`Couldn't remove: ${explain(error.message)}`)
  else void logAdmin('remove_agent', 'agent', id, name)
  return true
}

async function link(): Promise<void> {
  const [bookkeeper, client] = [chosen('agency-bk'), chosen('agency-cl')]
  if (!bookkeeper.id || !client.id) return say('agency-msg', 'Pick both accounts.', 'err')
  // Compared before the insert, so that the operator gets a plain sentence and nothing is sent.
  if (bookkeeper.id === client.id) {
    return say('agency-msg', "Bookkeeper and client can't be the same account.", 'err')
  }
  const { error } = await supa
    .from('agency_relationships')
    .insert({ bookkeeper_id: bookkeeper.id, client_id: client.id })
  if (error) {
    // 23505 is PostgreSQL's code for a broken unique constraint: this pair has a row already,
    // which deserves a calmer message than the database's own.
    const isLinked = error.code === '23505'
    return say('agency-msg', isLinked ? 'They are linked already.' : explain(error.message), 'err')
  }
  say('agency-msg', `Linked ✓ — ${bookkeeper.name} can now manage ${client.name}.`, 'ok')
  void logAdmin('agency_link', 'client', client.id, `${bookkeeper.name} → ${client.name}`)
  await agents.load()
}
