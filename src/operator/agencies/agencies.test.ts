/*
 * Tests how an account becomes an agent, by application, by invitation or by the owner of the
 * platform, and how an agent's papers are decided on. No browser is involved: clients signed in
 * under different names call the backend, and the answers are compared with the database, the
 * storage and the outbox. The tests share one backend.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { firm, otherFirm } from '../../../backend/seed/world'
import { idOf, startBackend, type TestBackend } from '../../../tests/backend'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend?.close())

/**
 * Hands on only the answer of the function, so a refusal is looked for as ok: false in it.
 */
const mail = async (who: 'boss' | 'admin', body: object) =>
  (await backend.client(who).functions.invoke('agency-email', { body })).data
const mailsTo = (address: string) => backend.sql(`select subject from local.outbox where recipient = $1`, [address])

test('whoever applied gets one login and one mail, however often their application is approved', async () => {
  const [application] = await backend.sql(
    `select id, email from agency_applications where firm_name = 'Northgate Ledger'`,
  )
  const approve = { type: 'approve', application_id: application!.id }
  expect(await mail('admin', approve)).toMatchObject({ ok: false })
  // Both approvals are sent at once, so neither can count on the other being finished. Both may
  // answer ok, but there must be one mail.
  const answers = await Promise.all([mail('boss', approve), mail('boss', approve)])
  expect(answers).toMatchObject([{ ok: true }, { ok: true }])
  const [login] = await backend.sql(`select is_agency, business from private.profiles where email = $1`, [
    application!.email,
  ])
  expect(login).toEqual({ is_agency: true, business: 'Northgate Ledger' })
  expect(await mailsTo(application!.email)).toHaveLength(1)
})

test('who has a business already keeps it and their password, with the agent console beside it', async () => {
  // The capital in the address is on purpose: it has to lead to the account that exists, not to a
  // second one.
  const invite = { type: 'invite', firm_name: 'Sorensen Books', email: 'Other@demo.test' }
  expect(await mail('boss', invite)).toMatchObject({ ok: true, user_id: otherFirm })
  const [profile] = await backend.sql('select is_agency, business from private.profiles where id = $1', [otherFirm])
  // 'Books' occurs in the name on the invitation, so finding it here would mean that the
  // invitation had renamed the business.
  expect(profile).toMatchObject({ is_agency: true, business: expect.not.stringContaining('Books') })
  expect(await mail('boss', invite)).toMatchObject({ ok: false, error: 'They are an agent already.' })
})

test('the owner of the platform makes an agent of any account, whatever it was before', async () => {
  // Asks for the role along with the change, to show that it stays: a bookkeeper is still staff
  // afterwards, and an agent as well.
  const make = (by: 'boss' | 'admin', whom: 'bookkeeper' | 'affiliate') =>
    backend.client(by).from('profiles').update({ is_agency: true }).eq('id', idOf(whom)).select('id, role')
  expect((await make('admin', 'bookkeeper')).error).toBeTruthy()
  expect(await make('boss', 'bookkeeper')).toMatchObject({ data: [{ role: 'staff' }] })
  expect(await make('boss', 'affiliate')).toMatchObject({ data: [{ role: 'affiliate' }] })
})

test('papers are kept until the decision, which says why', async () => {
  const agent = backend.client('agent')
  // Each path begins with the id of the agent, which is the folder that the papers have to lie in.
  const files = ['biz', 'proof', 'ownerid', 'ownerphoto'].map((key) => `${idOf('agent')}/${key}_1.png`)
  for (const path of files) await agent.storage.from('agency-docs').upload(path, new Blob(['x'], { type: 'image/png' }))
  const send = (paths: string[]) => {
    const [p_biz, p_proof, p_owner_id, p_owner_photo] = paths as [string, string, string, string]
    return agent.rpc('submit_agency_kyc', { p_biz, p_proof, p_owner_id, p_owner_photo })
  }
  await backend.sql(`update agency_accounts set kyc_status = 'pending' where user_id = $1`, [idOf('agent')])
  // Three papers are the agent's own and the fourth lies in the folder of another business. That
  // one is enough to refuse them all.
  expect((await send([...files.slice(0, 3), `${firm}/x.png`])).error).toBeTruthy()
  expect((await send(files)).error).toBeNull()
  const boss = backend.client('boss')
  const decide = (p_status: string, p_notes: string | null = null) =>
    boss.rpc('review_agency_kyc', { p_agency_user: idOf('agent'), p_status, p_notes })
  // A rejection needs a reason, since the agent is shown it. The approval further down goes
  // without.
  expect((await decide('rejected')).error).toBeTruthy()
  expect((await decide('rejected', 'The licence is unreadable.')).error).toBeNull()
  // Gives an empty object for each file still there, so [] means that the decision has cleared the
  // papers away.
  expect(await backend.sql(`select from storage.objects where bucket_id = 'agency-docs'`)).toEqual([])
  const { data } = await agent.from('agency_accounts').select('kyc_status, kyc_notes').single()
  expect(data).toEqual({ kyc_status: 'rejected', kyc_notes: 'The licence is unreadable.' })
  // The same four paths are refused now that the files behind them are gone, and serve again after
  // the next upload.
  expect((await send(files)).error).toBeTruthy()
  for (const path of files) await agent.storage.from('agency-docs').upload(path, new Blob(['x'], { type: 'image/png' }))
  await send(files)
  await decide('verified')
  // Decided a second time on purpose: the list below has a single notice of it, so a repeat must
  // not tell the agent again.
  await decide('verified')
  const { data: told } = await agent
    .from('notifications')
    .select('title, body')
    .eq('link', '/app/agency.html#view-verify')
  expect(told).toEqual([
    { title: "Your verification didn't pass", body: 'The licence is unreadable. Send your documents once more.' },
    { title: 'Your business is verified', body: expect.any(String) },
  ])
  const reminder = { type: 'kyc_reminder', email: 'agent@demo.test' }
  expect(await mail('boss', reminder)).toMatchObject({ ok: false, error: 'They are verified already.' })
})
