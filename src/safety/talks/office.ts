/*
 * Lets the office post briefings, see who signed them, and deactivate, delete or repeat them. The
 * view reads briefings, entries and the firm into one `Talks`; `told` turns each briefing into a
 * row with its counts and missing names, and `list` shows those rows. Posting, toggling and
 * deleting write to the table and then load the view again instead of changing the held data.
 * Posting and repeating wait until that data is there. The `id` at the top belongs to the form and
 * changes after a successful post or a reset.
 */
import { offerJobs } from '../../business/jobs/choices'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { put, textIn } from '../../core/controls'
import { uuid } from '../../core/device/ids'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { fmtDate } from '../../core/format'
import { hasChanged } from '../../core/has-changed'
import { html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { heldTable } from '../../core/lists/held'
import { publish, WF } from '../../core/namespace'
import { $, say } from '../../core/page'
import { pageAll } from '../../core/reading'
import { saveNew } from '../../core/save-new'
import { view } from '../../core/view'
import { run } from '../../shell/areas'
import { assessments } from '../assessments/office'
import { type Firm, isOfToday, jobIn, nameIn } from '../hub/firm'
import { readFirm, withJobs } from '../hub/reading'
import { backToList } from '../hub/tabs'
import { byPaper, showSignatures } from '../signing/office'
import { type Ack, readAcks, type Talk } from '../signing/papers'
import { dotted, statePill } from '../signing/rows'
import { clearTalk, drawTalkForm, renewTalkDay, repeatTalk, talkIn } from './form'
import { promptsFor } from './prompts'

declare module '../../core/namespace' {
  interface Namespace {
    initTeamSafety?: typeof initTeamSafety
  }
}

interface Talks {
  items: Talk[]
  /**
   * By briefing id. One without entries may be absent, which `told` treats as an empty list.
   */
  acks: Map<string, Ack[]>
  firm: Firm
}

/** Without the projects to choose from, a briefing would go to everybody. */
const UNREAD = "The list of projects isn't here yet. Wait a moment and try again: nothing you typed is lost."

/** However often the form is sent, it is one briefing. */
let id = uuid()

/**
 * A briefing with what its row needs, worked out at each drawing and never stored.
 */
interface Told extends Talk {
  state: string
  signed: number
  /**
   * Includes those who signed, so it isn't less than `signed`.
   */
  read: number
  /** Who is at work today and has yet to sign it. */
  unsigned: string[]
  place: string | null
}

const typeOf = ({ kind }: Talk) => (kind === 'checklist' ? 'Checklist' : 'Toolbox')
/**
 * A briefing without a date of its own goes by the day it was posted.
 */
const dayOf = ({ topic_date, created_at }: Talk) => topic_date ?? created_at

/**
 * Rows are grouped by `state`, which `told` limits to the two keys in `groups`. With three signed
 * and five read in all, the column says "3 signed · 5 read"; when nobody has read it, only "0
 * signed" remains.
 */
const list = heldTable<Told>({
  body: 'si-list',
  called: 'briefings',
  columns: [
    { head: 'Item', text: ({ title }) => title, cell: itemCell, as: 'ac-lead' },
    { head: 'Type', text: typeOf, as: 'ac-off' },
    { head: 'Acknowledged', text: ({ signed, read }) => `${signed} signed${read ? ` · ${read} read` : ''}` },
    { head: 'Posted', text: (item) => fmtDate(dayOf(item)), as: 'date' },
    { head: '', cell: actionsCell, as: 'ac-lead' },
  ],
  groups: { pending: '⏳ Collecting signatures', submitted: '✓ Submitted' },
  search: 'Search briefings…',
  empty: 'No safety items yet. Post one above.',
  rowAs: ({ active }) => !active && 'resting',
})

/** The toolbox talks and checklists of a business, with who signed them. */
const talks = view<Talks>({
  id: 'si-panel',
  unread: 'The toolbox talks could not be loaded.',
  async read(business) {
    // Pages are cut by position, so the order has to be the same for each request. Ordering by
    // `id` as well settles equal times; otherwise a briefing could be missed or come twice at a
    // page border.
    const [items, firm] = await Promise.all([
      pageAll<Talk>((from, to) =>
        supa
          .from('safety_items')
          .select('*')
          .eq('employer', business)
          .order('created_at', { ascending: false })
          .order('id')
          .range(from, to),
      ),
      readFirm(business),
    ])
    // Needs the briefings first: the entries and the jobs are read for just these.
    return { items, acks: byPaper('talk', await readAcks('talk', items)), firm: await withJobs(firm, items) }
  },
  draw(data) {
    renewTalkDay('si')
    // What was chosen stays: a briefing for one project that went to everybody would keep them all from clocking in.
    offerJobs($<HTMLSelectElement>('si-job'), talks.business, { none: '— Company-wide —' }).catch(console.warn)
    // Doesn't wait for the project list above, whose failure is only a warning in the console.
    list.show(data.items.map((item) => told(item, data)))
  },
  blank: () => $('si-list')?.replaceChildren(),
  wire: wireForm,
  respond: {
    signatures: (id, { items, firm }) => openSigItem(items.find((item) => item.id === id)!, firm),
    async toggle(id, { items }) {
      // Flips the value as last read, and reloads only when `hasChanged` answers yes.
      const { active } = items.find((item) => item.id === id)!
      if (await hasChanged(supa.from('safety_items').update({ active: !active }).eq('id', id).select('id'))) {
        await talks.load()
      }
    },
    remove: (id, { items }) => remove(items.find((item) => item.id === id)!),
  },
})

/** Shows what the crews of a business were told and signed. */
async function initTeamSafety(business: string): Promise<void> {
  await Promise.all([talks.open(business), assessments.open(business)])
}

const signOf = ({ kind }: Talk) => (kind === 'checklist' ? '📋' : '🦺')

/**
 * Counts entries: two signed and one only read give `signed` 2 and `read` 3. Any status other than
 * submitted, a missing one too, becomes 'pending', so that each row falls into a group.
 */
function told(item: Talk, { acks, firm }: Talks): Told {
  const own = acks.get(item.id) ?? []
  return {
    ...item,
    state: item.status === 'submitted' ? item.status : 'pending',
    signed: own.filter(({ signed_at }) => signed_at).length,
    read: own.filter(({ signed_at, read_at }) => signed_at || read_at).length,
    unsigned: unsignedToday(item, own, firm).map((worker) => nameIn(firm, worker)),
    place: item.job_id && jobIn(firm, item.job_id),
  }
}

function itemCell(item: Told): Markup {
  const { title, status, presented_by, place, hazards, body, ppe, actions, unsigned } = item
  // Facts that are missing stay in the list as null or empty, and `dotted` drops them together
  // with their separators.
  const facts = [presented_by && `Presented by ${presented_by}`, place && `📍 ${place}`, hazards && `⚠ ${hazards}`]
  return html`<div><b>${pictured(`${signOf(item)} ${title}`)}</b> ${statePill(status)}
    <small>${dotted(facts)}</small>${body && html`<small>${body}</small>`}
    ${ppe && ppe.length > 0 && html`<small>PPE: ${ppe.join(', ')}</small>`}${actions && html`<small>↪ ${actions}</small>`}
    ${unsigned.length > 0 && html`<small class="late">Unsigned briefing: ${unsigned.join(' · ')}</small>`}</div>`
}

/** What was signed stays on record. */
function actionsCell({ title, active, signed }: Told): Markup {
  // Delete is offered only while nobody has signed; having been read doesn't prevent it.
  // Deactivating is possible at any time.
  return html`<div class="acts"><button type="button" class="mini" data-do="signatures" aria-label="Signatures: ${title}">Signatures</button>
    <button type="button" class="mini" data-do="toggle">${active ? 'Deactivate' : 'Reactivate'}</button>
    ${!signed && html`<button type="button" class="mini danger" data-do="remove" title="Delete" aria-label="Delete ${title}"><i data-ic=trash></i></button>`}</div>`
}

/** Who is at work today and has not signed what is for today. */
function unsignedToday({ active, topic_date, created_at, job_id }: Talk, acks: Ack[], { today }: Firm): string[] {
  // Nobody is late for a deactivated briefing or one for another day.
  if (!active || !isOfToday(topic_date, created_at)) return []
  const signed = new Set(acks.flatMap(({ worker, signed_at }) => (signed_at ? worker : [])))
  // Without a project the briefing is for everybody, so all of today's shifts count.
  const atWork = today.filter((shift) => !job_id || shift.job_id === job_id)
  // Someone with two shifts is named once. If A worked two shifts and B one, and A has signed, the
  // answer is just B.
  return [...new Set(atWork.map(({ worker }) => worker))].filter((worker) => !signed.has(worker))
}

function openSigItem(item: Talk, firm: Firm): Promise<void> {
  const { business } = talks
  // Whatever isn't submitted reads as still collecting, and a missing date or presenter drops out
  // in `dotted`.
  const line = [
    item.topic_date && fmtDate(item.topic_date),
    item.presented_by && `Presented by ${item.presented_by}`,
    item.status === 'submitted' ? '✓ Submitted to office' : '⏳ collecting signatures',
  ]
  return showSignatures(
    {
      kind: 'talk',
      id: item.id,
      title: `${signOf(item)} ${item.title}`,
      line: dotted(line),
      sections: [
        ['Hazards:', item.hazards],
        ['Key points / discussion:', item.body],
        ['PPE required:', item.ppe?.join(', ')],
        ['Corrective actions:', item.actions],
      ],
      ppe: Boolean(item.ppe?.length),
      day: item.topic_date,
      job: item.job_id,
      // Gets the entries and names from the signatures dialog at the time of printing; the
      // briefing is the one it was opened with.
      print: (acks, names) => run('_printToolboxDoc', item, acks, names, business),
    },
    firm,
    business,
  )
}

async function remove({ id, title }: Talk): Promise<void> {
  const confirmed = await openDialog({
    title: 'Delete this safety item?',
    note: `${title}\nTo take it off the crew's phones and keep the record, press Deactivate instead.`,
    okText: 'Delete',
    danger: true,
  })
  if (!confirmed) return
  // The list is loaded again whatever the answer, so it shows what the table really holds after a
  // refused deletion too.
  await hasChanged(supa.from('safety_items').delete().eq('id', id).select('id'))
  await talks.load()
}

function wireForm(): void {
  // Drawn before the listeners are set, because the message line and the post button come from
  // here.
  drawTalkForm(
    'si',
    'Foreman / supervisor',
    html`<p class="msg" id="si-msg" role="status"></p>
      <div class="acts"><button class="btn" id="si-post">Post safety item</button></div>`,
  )
  $('si-form')!.addEventListener('submit', (event) => {
    event.preventDefault()
    void busy($('si-post'), post)
  })
  // The operator has opened another client.
  $('si-form')!.addEventListener('reset', () => (id = uuid()))
  $('si-repeat')!.addEventListener('click', ({ currentTarget }) => busy(currentTarget as HTMLElement, repeat))
}

async function post(): Promise<void> {
  const talk = talkIn('si')
  if (!talk.title) return say('si-msg', 'Enter a topic / title.', 'err')
  // Checked before saving because an empty project means company-wide: while the data is still
  // missing, an unfilled list would look like that choice.
  if (!talks.data) return say('si-msg', UNREAD, 'err')
  // The office's briefing is submitted from the start, as no lead has to hand it in; the crew can
  // still sign it.
  const row = { ...talk, id, employer: talks.business, status: 'submitted', active: true }
  const { error } = await saveNew('safety_items', row)
  if (error) return say('si-msg', `Couldn't post: ${explain(error.message)}`, 'err')
  // Renewed only after success. On the error path above the id stays, along with everything typed,
  // for the next try.
  id = uuid()
  clearTalk('si')
  // `clearTalk` leaves the project alone, so it is set back to company-wide here.
  put('si-job', '')
  say('si-msg', 'Posted ✓ — crew will see it on their phones.', 'ok')
  backToList('talks')
  await talks.load()
}

/** Fills the form from the newest briefing of the same place, or with reminders for the trades at work today. */
async function repeat(): Promise<void> {
  if (!talks.data) return say('si-msg', UNREAD, 'err')
  // Empty for company-wide. The search below turns a missing project into '' as well, so a
  // company-wide choice finds only company-wide briefings.
  const job = textIn('si-job')
  const { items, firm } = talks.data
  // The newest comes first.
  const last = items.find(({ job_id }) => (job_id ?? '') === job)
  // Replaces what was typed in the repeated fields. Deactivated briefings are found too, since
  // `items` holds both.
  if (last) {
    repeatTalk('si', last)
    return say('si-msg', 'Repeated last talk — review & post. Fresh signatures + PPE confirm are captured anew.', 'ok')
  }
  const atWork = firm.today.filter((shift) => !job || shift.job_id === job)
  // Someone who isn't in `people` gives undefined for the trade.
  const reminders = promptsFor(atWork.map(({ worker }) => firm.people.get(worker)?.trade))
  if (!reminders.length) {
    return say('si-msg', 'No previous talk and no clocked-in crew trade to suggest from — write your topic.', 'err')
  }
  // Read back first because `repeatTalk` writes all its fields. Title, hazards, actions and PPE
  // thus survive, and only the key points are replaced, with one "• " line for each reminder; the
  // date becomes today.
  const { title, hazards, actions, ppe } = talkIn('si')
  repeatTalk('si', { title, hazards, actions, ppe, body: reminders.map((reminder) => `• ${reminder}`).join('\n') })
  const crew = WF._term?.('crew') ?? 'crew'
  say('si-msg', `Suggested reminders for today's ${crew} — review & post.`, 'ok')
}

publish({ initTeamSafety })
