/*
 * Keeps the warehouse crew: who is on it, who is clocked in, and which Team person each row is
 * paid through. One read brings the crew rows and the Team people together, because the rows and
 * the form for adding both offer people to choose from. A press in a row reaches its handler under
 * `respond` by the name in `data-do`. Handlers write to the database and then load the view again
 * instead of patching the rows. A crew row and a Team person are separate records, joined only by
 * `user_id`, which may be null.
 */
import { people, readPeople, type Person as Worker, whoWorks } from '../../business/people/people'
import { settingsOf } from '../../business/settings'
import { termsNow } from '../../business/terms'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { currencySign, fixed, fmtSince, money } from '../../core/format'
import { hasChanged } from '../../core/has-changed'
import { draw, html, type Markup, theirs } from '../../core/html'
import { $, say } from '../../core/page'
import { callNew, saveNew } from '../../core/save-new'
import type { Database } from '../../core/tables'
import { toast } from '../../core/toast'
import { type View, view } from '../../core/view'
import { followStock, offer } from './shelves'

type Person = Pick<
  Database['public']['Tables']['profiles']['Row'],
  'id' | 'full_name' | 'pay_rate' | 'earlier_pay' | 'managed'
> &
  Pick<Worker, 'told_apart_by'>

interface Member {
  id: string
  name: string
  role: string
  location: string | null
  /** Rates and costs are missing for those who may not see pay. */
  pay_rate: number | null
  /**
   * The Team person this row is paid through. Null makes `linkOf` offer a choice instead of the
   * badge.
   */
  user_id: string | null
  login: string | null
  on_shift: boolean
  open_shift_loc: string | null
  open_since: string | null
  hours_7d: number
  cost_7d: number | null
  flag_7d: number
}

interface Roster {
  crew: Member[]
  team: Person[]
}

/**
 * Labels for the known roles. `row` shows a role that isn't listed here by its stored text.
 */
const ROLES: Record<string, string> = {
  receiver: 'Receiver',
  picker: 'Picker',
  driver: 'Driver',
  supervisor: 'Supervisor',
}

/** Who works in the warehouse, and who is on shift there. */
export const roster: View<Roster> = view<Roster>({
  id: 'wh-staff',
  unread: 'The warehouse crew could not be loaded.',
  async read(business) {
    // Both reads run side by side. The database call reports failure in `error`, so it has to be
    // thrown by hand; a rejection from `teamOf` fails the whole read by itself.
    const [{ data, error }, people] = await Promise.all([supa.rpc('warehouse_crew'), teamOf(business)])
    if (error) throw new Error(error.message)
    return { crew: data, team: people }
  },
  draw({ crew, team }) {
    // The first option has an empty value, which matches no person, so `add` can tell that nobody
    // was chosen.
    offer('wh-person', html`<option value="">— Team person —</option>${personOptions(team)}`)
    const none = html`<tr data-nohit><td colspan="9">No warehouse crew yet — add someone above.</td></tr>`
    draw($('wh-crew'), crew.length ? html`${crew.map((member) => row(member, team))}` : none)
  },
  blank: () => $('wh-crew')!.replaceChildren(),
  respond: {
    hire,
    in: (id) => {
      // An empty choice is sent as null, meaning no location, not as an empty id.
      const p_location = $<HTMLSelectElement>('wh-loc')!.value || null
      return punch('in', supa.rpc('clock_in_staff', { p_staff: id, p_location }))
    },
    out: (id) => punch('out', supa.rpc('clock_out_staff', { p_staff: id })),
    // Clears only the link. The row stays on the roster, and `linkOf` then offers the select
    // again.
    async unlink(id, all) {
      const confirmed = await openDialog({
        title: 'Remove the Team person from this crew row?',
        note: `${nameOf(id, all)}\nPast shifts stay with them for payroll. New shifts on this row can't be paid until you choose a Team person again.`,
        okText: 'Remove',
      })
      if (confirmed) await change(id, { user_id: null }, "Couldn't unlink")
    },
    async remove(id, { crew }) {
      // The id comes from a row drawn from this same data, so the member is expected to be found.
      const { name, on_shift } = crew.find((member) => member.id === id)!
      const running = on_shift ? ' The one that is running ends now.' : ''
      const confirmed = await openDialog({
        title: 'Remove this person from the warehouse roster?',
        note: `${name}\nTheir past shifts stay on record.${running}`,
        okText: 'Remove',
        danger: true,
      })
      // The row is switched off, not deleted, so past shifts still have a row to refer to.
      if (confirmed) await change(id, { active: false }, "Couldn't remove")
    },
    // Here the control is the select itself, and its value is the person's id. The name is looked
    // up only for the question; what gets saved is the id.
    async link(id, all, control) {
      const select = control as HTMLSelectElement
      const name = all.team.find((person) => person.id === select.value)?.full_name || 'this Team person'
      const title = `New shifts on this crew row will be paid to ${name}.\n\nPast shifts without a person stay in Payroll → exceptions to assign one by one.`
      if (await openDialog({ title, note: `The crew row is that of ${nameOf(id, all)}.`, okText: 'Continue' })) {
        await change(id, { user_id: select.value }, "Couldn't link login")
      } else select.value = ''
    },
  },
  wire() {
    const form = $<HTMLFormElement>('wh-staff-form')!
    form.addEventListener('submit', (event) => {
      // Without this the browser would submit the form itself and leave the page.
      event.preventDefault()
      void busy(form.querySelector('.btn'), add)
    })
  },
})
// From now on a stock refresh reloads the crew, too.
followStock(roster)

/**
 * Throws if the id isn't on the roster, so pass only ids taken from the same data.
 */
const nameOf = (id: string, { crew }: Roster) => crew.find((member) => member.id === id)!.name

/** Everybody once, under the record that they are reached by. */
function teamOf(business: string): Promise<Person[]> {
  // Remembered per business, so that one business's people aren't offered in another.
  return people.remembered(['team', business], async () => {
    const [records, all] = await Promise.all([
      people.all(business, ['id', 'full_name', 'pay_rate', 'earlier_pay', 'managed', 'role']),
      readPeople(business),
    ])
    // Two sources are joined by id: the records bring pay and names, the people list says who
    // works and what tells namesakes apart. Only ids found in both, with the role worker or staff,
    // are kept, which is why the lookup in the last step finds its person.
    const working = new Map(whoWorks(all).map((person) => [person.id, person]))
    return records
      .filter(({ id, role }) => working.has(id) && (role === 'worker' || role === 'staff'))
      .map((record) => ({ ...record, told_apart_by: working.get(record.id)!.told_apart_by }))
  })
}

/**
 * Builds labels such as "Ana · no login". `unnamed` supplies the text when the name is empty; the
 * form uses "Unnamed", while a crew row passes a function that shows part of the id.
 */
function personOptions(people: Person[], unnamed = (_id: string) => 'Unnamed'): Markup {
  return html`${people.map(({ id, full_name, managed, told_apart_by: fact }) => html`<option value="${id}">${full_name || unnamed(id)}${fact && ` · ${fact}`}${managed && ' · no login'}</option>`)}`
}

/** Adds somebody to the team who needs neither the app nor a login. */
async function hire(): Promise<void> {
  // Set inside the dialog's `save` and read after it closes, since the dialog's answer isn't the
  // new id.
  let hired = ''
  const entered = await openDialog({
    title: 'Add a Team member',
    note: "Adds this person to Team so their hours can be paid. They don't need the app or a login. Then choose their warehouse role and location.",
    okText: 'Add to Team',
    fields: [
      { name: 'name', label: 'Full name', required: true },
      { name: 'pay', label: `Pay ${currencySign().trim()}/hr`, type: 'number', placeholder: 'optional' },
    ],
    // Gives false when the name is fine and a message when it is blank or only spaces.
    validate: ({ name }) => !name.trim() && 'Enter a name.',
    async save({ name, pay }) {
      // A blank pay becomes null, "no rate given", and not 0: "" gives null, "18.5" gives 18.5.
      const person = {
        p_full_name: name.trim(),
        p_pay_rate: pay.trim() ? Number(pay) : null,
        p_pay_type: 'Hourly',
        p_trade: null,
        p_level: null,
        p_employer: roster.business,
      }
      // `callNew` supplies the id that goes along as `p_id`, and hands it back for the selection
      // below.
      const { error, id } = await callNew('profiles', person, (p_id) =>
        supa.rpc('employer_add_managed_worker', { ...person, p_id }),
      )
      hired = id
      // A message means failure; without an error the falsy value passes through.
      return error && `Couldn't add to Team: ${explain(error.message)}`
    },
  })
  if (!entered) return
  // The order matters: a select can only take a value it has an option for, and the new person's
  // option comes with the reload.
  await roster.load()
  $<HTMLSelectElement>('wh-person')!.value = hired
  say('wh-staff-msg', 'Added to Team ✓ — choose role and location, then Add.', 'ok')
}

async function add(): Promise<void> {
  const value = (id: string) => $<HTMLSelectElement>(id)!.value
  // Also finds nobody while the roster hasn't been read, which ends in the same message as no
  // choice.
  const person = roster.data?.team.find(({ id }) => id === value('wh-person'))
  if (!person) return say('wh-staff-msg', 'Choose the Team person (or add them to Team first).', 'err')
  const name = person.full_name || 'Crew member'
  // Name and pay rate are copied into the crew row as they are now. A rate that is missing or not
  // a number is stored as 0.
  const { error } = await saveNew('warehouse_staff', {
    id: uuid(),
    employer: roster.business,
    name,
    role: value('wh-role'),
    location_id: value('wh-home') || null,
    pay_rate: Number(termsNow(person, settingsOf(roster.business)).pay_rate) || 0,
    user_id: person.id,
  })
  // Checked before the general error, so that a person already on the crew gets a plain sentence.
  if (isTaken(error)) {
    return say('wh-staff-msg', `${name} is already on the warehouse crew.`, 'err')
  }
  if (error) return say('wh-staff-msg', `Couldn't add: ${explain(error.message ?? '')}`, 'err')
  say(
    'wh-staff-msg',
    `Added ✓ — ${name}'s warehouse hours count in their payroll once payroll includes warehouse time.`,
    'ok',
  )
  // Cleared only after success. The returns above leave the choice in place for another try.
  $<HTMLSelectElement>('wh-person')!.value = ''
  await roster.load()
}

/** Everybody has one place on the roster. */
const isTaken = (error: { message?: string } | null) => error?.message?.includes('one_active_row_per_login')

/**
 * The caller builds the call, and awaiting it here sends it. `way` only words the message. The
 * roster is read again even after a failure, because the shift may already have been changed
 * elsewhere.
 */
async function punch(way: 'in' | 'out', call: PromiseLike<{ error: { message: string } | null }>): Promise<void> {
  const { error } = await call
  if (error) toast(`Couldn't clock ${way}: ${explain(error.message)}`)
  // They may have been faster on their own phone.
  await roster.load()
}

async function change(
  id: string,
  fields: { user_id?: string | null; active?: boolean },
  failed: string,
): Promise<void> {
  // Asking for the id back returns the rows that were really updated. An update that matches no
  // row is no error, so `hasChanged` needs them to tell.
  const answer = await supa.from('warehouse_staff').update(fields).eq('id', id).select('id')
  if (answer.error) {
    const taken = isTaken(answer.error) && 'this person is already on the warehouse crew.'
    // `failed` opens the sentence, then comes either the known case or the explained error.
    return toast(`${failed}: ${taken || explain(answer.error.message)}`)
  }
  if (await hasChanged(answer)) await roster.load()
}

function row(member: Member, people: Person[]): Markup {
  const { id, name, role, location, pay_rate, on_shift, open_shift_loc, open_since, hours_7d, cost_7d, flag_7d } =
    member
  // Each part brings its own separator, so either can be missing: a shift with a place but no
  // start shows just " · " and the place.
  const since = `${open_shift_loc ? ` · ${open_shift_loc}` : ''}${open_since ? ` · since ${fmtSince(open_since)}` : ''}`
  const strayed = `${flag_7d} warehouse clock-in(s) outside the geofence in the last 7 days`
  // The `data-id` here tells the handlers which member a press belongs to. Null pay or cost shows
  // a dash, while 0 is shown as an amount. The role is looked up with `hasOwn`, so a text like
  // "constructor" can't pick up something every object inherits.
  return html`<tr data-id="${id}">
    <td><b data-no-tr>${name}</b>${flag_7d > 0 && html` <span class="pill overdue" title="${strayed}"><span class="pic">⚠️ </span>${flag_7d} off-site</span>`}</td>
    <td>${Object.hasOwn(ROLES, role) ? ROLES[role] : role}</td>
    <td class="ac-off" data-no-tr>${location || '—'}</td>
    <td class="num">${pay_rate == null ? '—' : money(pay_rate)}</td>
    <td><div>${on_shift ? html`<span class="pill paid"><span class="pic">🟢 </span>on shift</span><small>${since}</small>` : html`<span class="pill">off</span>`}</div></td>
    <td class="num">${fixed(Number(hours_7d), 1)}</td>
    <td class="num ac-off">${cost_7d == null ? '—' : money(cost_7d)}</td>
    <td><div class="linked">${linkOf(member, people)}</div></td>
    <td><div class="acts">
      ${
        on_shift
          ? html`<button type="button" class="mini" data-do="out" aria-label="Clock out ${name}">Clock out</button>`
          : html`<button type="button" class="mini on" data-do="in" aria-label="Clock in ${name}">Clock in</button>`
      }
      <button type="button" class="mini danger" data-do="remove" title="Remove from roster" aria-label="Remove ${name} from roster"><i data-ic=trash></i></button>
    </div></td></tr>`
}

function linkOf({ name, user_id, login }: Member, people: Person[]): Markup {
  if (user_id) {
    return html`<span class="pill paid" title="Team person — pay comes from Team"><span class="pic">✓ </span>${theirs(login || name)}</span>
      <button type="button" class="btn-pay" data-do="unlink" title="Change Team person" aria-label="Change Team person of ${name}">Change</button>`
  }
  // Somebody without a name is listed by the first eight characters of their id, so that several
  // unnamed people can be told apart.
  return html`<span class="pill overdue" title="Hours on this row can't be paid until it has a Team person">Not a payroll worker</span>
    <select data-do="link" aria-label="Team person of ${name}"><option value="">— choose Team person —</option>${personOptions(people, (id) => id.slice(0, 8))}</select>`
}
