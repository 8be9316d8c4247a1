/*
 * Follows invitations from the stored row to the mail in `local.outbox` and on to the account that
 * its link opens. `invite` stores one as the owner and hands back `mail`, which asks for sending,
 * and `sent`, which reads what went to that address. The last test turns to send-email instead, to
 * show that a mail in a page's own words carries no proof.
 */
import { expect, test } from 'vitest'
import { backendForTest, type TestBackend } from '../../tests/backend'
import { firm, idOf } from '../seed/world'

async function invite({ sql, client }: TestBackend, table: 'worker_invites' | 'staff_invites', email: string) {
  const id = idOf(`invitation of ${email}`)
  // Only an office invitation has a role to fill in.
  const tier = table === 'staff_invites' ? { staff_role: 'bookkeeper' } : {}
  // A refused insert fails the test here and not later as a missing mail.
  await client('owner')
    .from(table)
    .insert({ id, employer: firm, email, ...tier } as any)
    .throwOnError()
  const mail = async (who: 'owner' | 'other') =>
    (await client(who).functions.invoke('send-invitation', { body: { invitation: id } })).data
  const sent = () => sql('select subject, body, reply_to from local.outbox where recipient = $1', [email])
  return { id, mail, sent }
}

test('an invitation goes out in our words, and its link opens an account without another mail', async () => {
  const backend = await backendForTest()
  // The name holds signs that mean something in HTML: the subject must show them as they are, the
  // body escaped.
  await backend.sql(
    `update client_settings set business_name = 'Holt & Sons <b>', contact_email = 'office@holt.test' where client_id = $1`,
    [firm],
  )
  for (const [table, email, door, role] of [
    ['worker_invites', 'sam@crew.test', '/app/worker-login.html?', 'to their crew'],
    ['staff_invites', 'tom@books.test', '/app/?', 'as their bookkeeper'],
  ] as const) {
    const { id, mail, sent } = await invite(backend, table, email)
    // Another business can't see the row, so it hears the same as for an invitation that is gone.
    expect(await mail('other')).toEqual({ ok: false, error: 'This invitation was taken up or withdrawn.' })
    expect(await mail('owner')).toEqual({ ok: true })
    const [{ subject, body, reply_to }] = (await sent()) as any
    expect(subject).toBe("You're invited to join Holt & Sons <b> on Wrenfold")
    expect(body).toContain(`<b>Holt &amp; Sons &lt;b&gt;</b> has invited you to join them on <b>Wrenfold</b> ${role}.`)
    expect(body.includes('time-clock')).toBe(table === 'worker_invites')
    // Answers quote the link.
    expect(reply_to).toBeNull()
    expect(body).toContain('mailto:office@holt.test')

    // The address stands escaped in the HTML. Without turning `&amp;` back, the second field would
    // be called `amp;proof` and the proof would come out null.
    const link = new URL(/class="button" href="([^"]+)"/.exec(body)![1]!.replaceAll('&amp;', '&'))
    expect(link.href).toContain(`${backend.url}${door}invite=${id}&proof=`)
    const account = { email, password: 'copper-and-solder' }
    const data = { invitation: id, proof: link.searchParams.get('proof') }
    await backend.client().auth.signUp({ ...account, options: { data } })
    // Signing in works right after signing up, since the proof from the mail already shows that
    // the address is theirs.
    expect((await backend.client().auth.signInWithPassword(account)).error).toBeNull()
    expect(await backend.sql('select employer from profiles where email = $1', [email])).toEqual([{ employer: firm }])
  }
})

test('a business that was set up in French invites in French', async () => {
  const backend = await backendForTest()
  // The language comes from the setup of the business, not from the caller or the invited person.
  await backend.sql(`insert into business_setups (client_id, lang) values ($1, 'fr')`, [firm])
  const { mail, sent } = await invite(backend, 'worker_invites', 'luc@crew.test')
  expect(await mail('owner')).toEqual({ ok: true })
  const [{ body }] = (await sent()) as any
  expect(body).toContain('<html lang="fr">')
  expect(body).toContain('Touchez <b>Créer un compte</b>')
})

test('whoever runs the platform invites to their own crew by their name', async () => {
  const { sql, client } = await backendForTest()
  const id = idOf('invitation of an operator')
  // Here the employer is the operator's own account, not a business with a letterhead, so the
  // subject names the person with the platform in brackets.
  await client('admin')
    .from('worker_invites')
    .insert({ id, employer: idOf('admin'), email: 'own@crew.test' })
    .throwOnError()
  expect((await client('admin').functions.invoke('send-invitation', { body: { invitation: id } })).data).toEqual({
    ok: true,
  })
  expect(await sql('select subject from local.outbox')).toEqual([
    { subject: "You're invited to join Ada Winslow (Wrenfold) on Wrenfold" },
  ])
})

test('an invitation leaves for a single address', async () => {
  // The row is stored even with two addresses in it, so the refusal has to come when the mail is
  // asked for.
  const { mail, sent } = await invite(await backendForTest(), 'worker_invites', 'sam@crew.test, me@evil.test')
  expect(await mail('owner')).toMatchObject({ ok: false })
  expect(await sent()).toEqual([])
})

test('the words of a page never get the proof of an invitation', async () => {
  const backend = await backendForTest()
  const email = 'victim@crew.test'
  const { id, sent } = await invite(backend, 'worker_invites', email)
  const link = `href="${backend.url}/app/worker-login.html?invite=${id}"`
  // The page knows the id of the invitation and puts its link into the subject, an image address
  // and an anchor, places where a proof could be added.
  const mail = { to: email, subject: link, html: `<img src='https://evil.test/p?x=${link}'><a ${link}>Join</a>` }
  expect((await backend.client('owner').functions.invoke('send-email', { body: mail })).data).toEqual({ ok: true })
  const [written] = await sent()
  expect(written!.body).toContain(mail.html)
  // Looks through the subject, body and reply address at once.
  expect(JSON.stringify(written)).not.toContain('proof')
})
