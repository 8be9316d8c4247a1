/*
 * Fills the demo's conversations: team chat with its channels and members, the notifications of
 * each person, and message threads with their replies. The tables name channels and people by
 * short keys, and `idOf` turns the same key into the same id wherever it occurs, which ties the
 * rows together without reading anything back. `comms` writes what is referred to before what
 * refers to it. Recent events are set in hours before now and older ones at a clock time some days
 * back.
 */
import type { Connection } from '../database'
import { insert, table } from './insert'
import { jobNamed } from './jobs'
import { ago, at, firm, idOf, otherFirm } from './world'

/**
 * The key is never stored as such; it goes into the channel's id, and the `channel` column of
 * `CHAT` has to spell it in the same way. A misspelled one would give messages the id of a channel
 * that doesn't exist.
 */
const CHANNELS = [
  { key: 'everybody', type: 'announce', members: ['owner', 'office', 'bookkeeper', 'lead', 'crew'] },
  { key: 'Kensington', type: 'job', job: 'Kensington Row townhouses', members: ['owner', 'office', 'lead', 'crew'] },
  { key: 'Priya and Joe', type: 'direct', members: ['office', 'lead'] },
  { key: 'Priya and Sam', type: 'direct', members: ['office', 'crew'] },
]

/**
 * The time is a clock time, except where days is 0: there it counts hours before now, because a
 * clock time today could still lie ahead.
 */
const CHAT = table(`
  channel       | from   | days | time  | body
  everybody     | owner  | 9    | 07:10 | New winter jackets are in the shop, sizes on the tags. Take yours before somebody taller does.
  everybody     | office | 3    | 15:40 | Time cards for last week are approved. Look yours over and tell me by Friday if something is off.
  everybody     | owner  | 1    | 16:55 | The inspector passed Altadore on the first visit. Well done, Joe and Sam.
  Kensington    | lead   | 4    | 07:45 | Tubs for units 3 and 4 arrive tomorrow before 9. Who can be there?
  Kensington    | crew   | 4    | 07:52 | I can, I live around the corner.
  Kensington    | lead   | 1    | 12:05 | Matt wants a second laundry in unit 2. I sent it in as a change, don't rough it in yet.
  Kensington    | office | 1    | 13:20 | Priced by tomorrow noon.
  Priya and Joe | office | 2    | 08:20 | Ravi clocked in a kilometre and a half from the site on the townhouses. Do you know why?
  Priya and Joe | lead   | 2    | 08:31 | He picked up fittings for me. It's fine.
  Priya and Joe | office | 2    | 08:33 | Thanks, I'll leave a note.
  Priya and Sam | crew   | 1    | 17:05 | I forgot to clock out last week. I asked for a correction, is that right?
  Priya and Sam | office | 0    | 1     | Saw it, I'll fix it today. Dana confirmed one o'clock for her faucet, by the way.
`)

/**
 * Hours count back from now. Any text under `read` marks the notification as read; an empty cell
 * leaves it unread.
 */
const BELL = table(`
  to     | hours | title                              | body                                              | link               | read
  owner  | 5     | Estimate accepted                  | Celeste Moreau accepted EST-000202                | view-estimates     |
  owner  | 29    | Payment received                   | Nadia Petrenko paid INV-000465                    | view-invoices      | yes
  office | 2     | New quote request                  | Tyler Osgood: hot water tank replacement          | view-quotes        |
  office | 3     | New service request                | Joanne Fitch: noise in the pipes                  | view-team-tasks    |
  office | 20    | Correction asked for               | Sam Okafor wants a shift corrected                | view-team-time     |
  office | 50    | Material request                   | Joe Cardinal asks for material at Altadore infill | view-team-materials | yes
  lead   | 16    | Task finished                      | Sam Okafor finished “Insulate the hot lines”      | view-crew          |
  crew   | 4     | New task                           | Pressure-test the second floor                    | view-tasks         |
  crew   | 1     | Priya Nair                         | Saw it, I'll fix it today.                        | view-clock         |
  crew   | 70    | You were paid                      | Confirm that the money arrived                    | view-pay           | yes
`)

/**
 * Expects that people and jobs have their ids from the same `idOf` and `jobNamed`. It also empties
 * the notifications on its way, so whatever was put there earlier is lost.
 */
export async function comms(connection: Connection): Promise<void> {
  // Channels go first, since members and messages carry their ids. Just one of the four belongs to
  // a job; for the others `job_id` stays undefined.
  await insert(
    connection,
    'chat_channels',
    CHANNELS.map(({ key, type, job }) => ({
      id: idOf(`channel ${key}`),
      type,
      employer: firm,
      job_id: job && jobNamed(job),
    })),
  )
  // One row for each person in each channel, 13 in all. Owner and crew last looked 30 hours ago,
  // the others 12 minutes ago. So the office's message of an hour ago is still new to the crew
  // member, while the office itself is up to date.
  await insert(
    connection,
    'chat_members',
    CHANNELS.flatMap(({ key, members }) =>
      members.map((person) => ({
        channel_id: idOf(`channel ${key}`),
        user_id: idOf(person),
        last_read_at: ago(person === 'crew' || person === 'owner' ? 30 : 0.2),
      })),
    ),
  )
  await insert(
    connection,
    'chat_messages',
    CHAT.map(({ channel, from, days, time, body }) => {
      // 07:10 becomes hour 7 and minute 10. The lone 1 of the row with days 0 has no second part,
      // so the minute falls back to 0 and the hour is passed to `ago`.
      const [hour = 0, minute = 0] = time!.split(':').map(Number)
      return {
        channel_id: idOf(`channel ${channel}`),
        sender: idOf(from!),
        body,
        created_at: days === '0' ? ago(hour) : at(-Number(days), hour, minute),
      }
    }),
  )
  // What the records rang for came all at once.
  await connection.query('delete from notifications')
  // Has to come after the delete, which has no condition and would take these rows too. A read one
  // was opened an hour after it came: 29 hours back means read 28 hours back. Hours below 1 would
  // put the reading in the future.
  await insert(
    connection,
    'notifications',
    BELL.map(({ to, hours, title, body, link, read }) => ({
      recipient: idOf(to!),
      title,
      body,
      link,
      created_at: ago(Number(hours)),
      read_at: read && ago(Number(hours) - 1),
    })),
  )
  // Threads before replies, which point to them by `message_id`.
  await insert(connection, 'messages', threads)
  await insert(connection, 'message_replies', [
    reply('payout', 'admin', 'It takes two business days after the first charge, then one. Yours is on its way.', 4),
    reply('payout', 'owner', 'It arrived this morning, thank you.', 3),
    reply('welcome', 'other', 'Found it, works well. Can the crew see prices?', 11),
  ])
}

/**
 * These times are worked out when the module loads, unlike those of the chat, which are worked out
 * when `comms` runs. The contact thread has no `client_id`, as its sender belongs to no firm here.
 */
const threads = [
  {
    id: idOf('thread payout'),
    type: 'support',
    client_id: firm,
    name: 'Maren Holt',
    email: 'owner@demo.test',
    subject: 'When do card payments reach our account?',
    body: 'A customer paid by card on Monday and I do not see it at the bank yet.',
    status: 'closed',
    created_at: at(-5, 9, 30),
  },
  {
    id: idOf('thread import'),
    type: 'support',
    client_id: firm,
    name: 'Priya Nair',
    email: 'office@demo.test',
    subject: 'Price list from a spreadsheet',
    body: 'Our wholesaler sends a new list every quarter. Can I import it over the old prices?',
    created_at: ago(22),
  },
  {
    id: idOf('thread welcome'),
    type: 'support',
    client_id: otherFirm,
    from_admin: true,
    name: 'Wrenfold',
    subject: 'Your first week',
    body: 'Welcome aboard, Bill. Recurring services are under Schedule, that is where your mowing rounds go.',
    created_at: at(-12, 11),
  },
  {
    id: idOf('thread contact'),
    type: 'contact',
    name: 'Rosa Imbert',
    email: 'rosa@imbertroofing.example',
    subject: 'Roofing, eleven people',
    body: 'Do you have something for weather days in the schedule?',
    created_at: ago(9),
  },
]

/**
 * The first argument is the thread's id without the leading word `thread`. Days count back and
 * must be fewer than those of the thread, or the answer would precede the question: the payout
 * thread is 5 days old, its replies 4 and 3.
 */
const reply = (thread: string, from: string, body: string, days: number) => ({
  message_id: idOf(`thread ${thread}`),
  author_id: idOf(from),
  from_admin: from === 'admin',
  body,
  created_at: at(-days, 10, 45),
})
