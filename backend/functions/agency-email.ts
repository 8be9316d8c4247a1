/*
 * Answers one function call with one of five kinds of mail about bookkeeping firms, chosen by
 * `type` in the body. Approving and inviting also make the firm an agent: they do so in a
 * transaction and send the mail only after it has committed, so a mail that fails undoes nothing.
 * The other kinds check the current state in the database and then send. Four of them are for the
 * platform's owner, while the staff invitation relies on the caller's own database rights.
 */
import { userByEmail } from '../auth/users'
import type { Connection } from '../database'
import { sendMail } from '../providers/messages'
import { admit, greet, ownerOnly, welcome } from './admission'
import { Failure, type FunctionCall, type ServerFunction, sentOrSaid } from './function'
import { mailInvitation } from './invitation-mail'

/** The mails around bookkeeping firms. Each kind asks by itself who may send it. */
const MAILS: Record<string, ServerFunction> = {
  approve,
  invite,
  kyc_reminder: remind,
  staff_invite: inviteStaff,
  status: tellStatus,
}

export const agencyEmail: ServerFunction = (call) => {
  const { type } = call.body
  // `hasOwn` keeps names that every object inherits, such as `toString`, from being taken for a
  // kind of mail.
  if (typeof type !== 'string' || !Object.hasOwn(MAILS, type)) throw new Failure('There is no such email.')
  return MAILS[type]!(call)
}

interface Firm {
  firm_name: string
  contact_name: string | null
  email: string
}

const CONSOLE = { page: 'agency.html', label: 'Open the agent console' }
const WELCOME = {
  subject: 'Your agent console on Wrenfold is ready',
  why: 'Your firm now has an agent console on Wrenfold, for the books of all your clients.',
  ...CONSOLE,
}

/** Makes whoever applied an agent. Of two presses the second finds them one already and sends nothing. */
async function approve(call: FunctionCall) {
  await ownerOnly(call)
  const { context, body } = call
  // Gives the new agent, or null if the application was approved before. A `Failure` thrown inside
  // rolls everything back.
  const user = await context.database.transaction(async (connection) => {
    // `for update` makes a second press wait here until the first has committed; it then reads
    // `approved` and leaves with null.
    const { rows } = await connection.query<Firm & { status: string }>(
      'select firm_name, contact_name, email, status from agency_applications where id = $1 for update',
      [body.application_id],
    )
    const [firm] = rows
    if (!firm) throw new Failure('That application is gone.')
    if (firm.status === 'approved') return null
    if (firm.status === 'rejected') throw new Failure('That application has been rejected meanwhile.')
    const agent = await makeAgent(connection, firm)
    await connection.query(`update agency_applications set status = 'approved', user_id = $2 where id = $1`, [
      body.application_id,
      agent.id,
    ])
    return agent
  })
  if (!user) return { ok: true }
  // If the mail fails with a `Failure`, `greet` still answers `ok: true`, with the reason in
  // `unsent`.
  return { ...(await greet(context, user, WELCOME)), user_id: user.id }
}

/** The same for a firm that the owner of the platform invites. It stands among the applications, already approved. */
async function invite(call: FunctionCall) {
  await ownerOnly(call)
  const { context, body } = call
  const firm: Firm = {
    firm_name: String(body.firm_name ?? '').trim(),
    contact_name: String(body.contact_name ?? '').trim() || null,
    email: String(body.email ?? '').trim(),
  }
  if (!firm.firm_name || !firm.email) throw new Failure('Firm name and email are required.')
  const { user, isNew } = await context.database.transaction(async (connection) => {
    // Has to be asked before `makeAgent`, which sets `is_agency` and would make everybody look
    // like an agent already. The select names no columns, as only the count of rows matters.
    const isAgent = 'select from private.profiles where lower(email) = lower($1) and is_agency'
    const isNew = (await connection.query(isAgent, [firm.email])).count === 0
    const user = await makeAgent(connection, firm)
    // An existing agent gets no second row among the applications.
    if (isNew) {
      await connection.query(
        `insert into agency_applications (firm_name, contact_name, email, is_invited, status, user_id) values ($1, $2, $3, true, 'approved', $4)`,
        [firm.firm_name, firm.contact_name, firm.email, user.id],
      )
    }
    return { user, isNew }
  })
  // Existing agents get no mail here: with `again` the answer is just `ok` and their `user_id`,
  // without it a `Failure`.
  if (!isNew && !body.again) throw new Failure('They are an agent already.')
  return { ...(isNew ? await greet(context, user, WELCOME) : { ok: true }), user_id: user.id }
}

/**
 * Shared by `approve` and `invite`, and runs on their transaction's connection. `admit` finds or
 * creates the login and the profile, then calls the function given here to add the agent's part.
 * The inserts do nothing on conflict, so a client who becomes an agent keeps the settings they
 * have.
 */
function makeAgent(connection: Connection, { firm_name, contact_name, email }: Firm) {
  return admit(connection, { email, name: contact_name, role: 'client', business: firm_name }, async ({ id }) => {
    // An update of its own, because `admit` leaves a profile that exists untouched.
    await connection.query('update private.profiles set is_agency = true where id = $1', [id])
    await connection.query(
      'insert into client_settings (client_id, business_name) values ($1, $2) on conflict do nothing',
      [id, firm_name],
    )
    await connection.query('insert into agency_accounts (user_id, firm_name) values ($1, $2) on conflict do nothing', [
      id,
      firm_name,
    ])
  })
}

/** Tells whoever applied how their application stands by now. */
async function tellStatus(call: FunctionCall) {
  await ownerOnly(call)
  const { context, body } = call
  const { rows } = await context.database.query<Firm & { status: string }>(
    'select firm_name, contact_name, email, status from agency_applications where id = $1',
    [body.application_id],
  )
  const [firm] = rows
  // The page sends the status it showed. If the application has moved on or is gone, no mail goes
  // out with outdated news.
  if (!firm || firm.status !== body.status) throw new Failure('The application has another status by now.')
  const isRejected = firm.status === 'rejected'
  const { tried } = await sendMail(context, {
    to: firm.email,
    subject: isRejected ? 'Your application to Wrenfold' : 'We are reviewing your application',
    text: {
      text: [
        `Hi${firm.contact_name ? ` ${firm.contact_name}` : ''},`,
        isRejected
          ? `Thank you for your interest in keeping books on Wrenfold. We can’t take ${firm.firm_name} on at this time.`
          : `Thank you for applying with ${firm.firm_name}. We are reviewing your application and will write as soon as it is decided.`,
      ],
    },
  })
  return sentOrSaid(await tried)
}

/** Asks a firm for the papers that show who it is. */
async function remind(call: FunctionCall) {
  await ownerOnly(call)
  const { context, body } = call
  // Trimmed and in lower case, the way `admit` writes addresses when it creates a login.
  const login = await userByEmail(
    context.database,
    String(body.email ?? '')
      .trim()
      .toLowerCase(),
  )
  // The left join still finds an agent without a row in `agency_accounts`, whose `kyc_status` is
  // then null and counts as not verified. Without a login the id matches nothing.
  const { rows } = await context.database.query<{ kyc_status: string | null }>(
    'select kyc_status from private.profiles left join agency_accounts on user_id = id where id = $1 and is_agency',
    [login?.id],
  )
  if (!login || !rows[0]) throw new Failure('Nobody with this address has an agent console.')
  if (rows[0].kyc_status === 'verified') throw new Failure('They are verified already.')
  // Calls `welcome` directly, not `greet`: nothing was changed that has to stand, so a mail that
  // fails is reported as a failure.
  return welcome(context, login, {
    subject: 'Verify your business on Wrenfold',
    why: 'Before your firm can be paid we need to see who it is: four documents, under “Verify business” in your agent console.',
    page: 'agency.html#view-verify',
    label: 'Verify my business',
  })
}

/** Invites somebody whom the firm's owner has put on the team. */
async function inviteStaff(call: FunctionCall) {
  const { caller, context, body } = call
  // Runs with the caller's rights, so `my_agency_staff()` answers for whoever is asking; an id it
  // doesn't return is refused below.
  const { rows } = await context.database.as(caller, (connection) =>
    connection.query<{ id: string }>('select id from my_agency_staff() where id = $1', [body.staff_id]),
  )
  if (!rows[0]) throw new Failure('They are no longer on your team.')
  return mailInvitation(call, rows[0].id)
}
