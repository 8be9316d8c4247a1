/*
 * Checks who may store, open and delete files in the storage buckets, by making the calls as one
 * demo person after another against a single started backend. Setup gives two of them their staff
 * roles and adds a job with a lead, since the expected lists of people rest on both. What has to
 * exist beforehand goes in by SQL, and the step under test then goes through a person's own
 * client. The tests share one database, so the one that moves a person to another business moves
 * them back.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startBackend, type TestBackend } from '../../tests/backend'
import { type Demo, firm, idOf } from '../seed/world'

let backend: TestBackend
const job = idOf('a job with crew')

beforeAll(async () => {
  backend = await startBackend()
  await backend.sql(`update profiles set staff_role = 'bookkeeper' where id = $1`, [idOf('bookkeeper')])
  // Without a staff role the office is kept out of documents but still reaches the job files,
  // which is what sets it apart from the bookkeeper in the cases below.
  await backend.sql(`update profiles set staff_role = null where id = $1`, [idOf('office')])
  await backend.sql(`insert into jobs (id, employer, name, lead_worker) values ($1, $2, 'Boiler', $3)`, [
    job,
    firm,
    idOf('lead'),
  ])
})
afterAll(() => backend?.close())

/**
 * The loop below collects names in this order and toEqual compares order too, so the writers and
 * readers of a case have to be listed in the same sequence.
 */
const everybody: Demo[] = ['owner', 'office', 'bookkeeper', 'lead', 'crew', 'agent', 'affiliate', 'other', 'boss']

// Whose file it is, and who of the demo people may put one there and take it out.
const cases: { bucket: string; path: string; writers: Demo[]; readers: Demo[] }[] = [
  {
    bucket: 'documents',
    path: `${firm}/receipt.jpg`,
    writers: ['owner', 'bookkeeper', 'agent', 'boss'],
    readers: ['owner', 'bookkeeper', 'agent', 'boss'],
  },
  {
    bucket: 'project-docs',
    path: `${firm}/job_${job}/plan.jpg`,
    writers: ['owner', 'office', 'bookkeeper', 'lead', 'crew', 'agent', 'boss'],
    readers: ['owner', 'office', 'bookkeeper', 'lead', 'agent', 'boss'],
  },
  {
    bucket: 'project-docs',
    path: `incidents/${idOf('crew')}/hand.jpg`,
    writers: ['crew'],
    readers: ['owner', 'office', 'bookkeeper', 'crew', 'agent', 'boss'],
  },
  {
    bucket: 'project-docs',
    path: `visits/${idOf('crew')}/lawn.jpg`,
    writers: ['crew'],
    readers: ['owner', 'office', 'bookkeeper', 'lead', 'crew', 'agent', 'boss'],
  },
  { bucket: 'avatars', path: `${idOf('crew')}/face.jpg`, writers: ['crew'], readers: ['crew'] },
  { bucket: 'kyc-docs', path: `${idOf('affiliate')}/id1.jpg`, writers: ['affiliate'], readers: ['affiliate', 'boss'] },
  { bucket: 'agency-docs', path: `${idOf('agent')}/biz.jpg`, writers: ['agent'], readers: ['agent', 'boss'] },
  { bucket: 'partner-uploads', path: 'resume.jpg', writers: [], readers: ['boss'] },
  { bucket: 'branding', path: 'logo.jpg', writers: ['boss'], readers: ['boss'] },
  {
    bucket: 'branding',
    path: `${firm}/logo.jpg`,
    writers: ['owner', 'office', 'bookkeeper', 'agent', 'boss'],
    readers: ['owner', 'office', 'bookkeeper', 'agent', 'boss'],
  },
]

test.each(cases)('$bucket/$path', async ({ bucket, path, writers, readers }) => {
  const files = (who?: Demo) => backend.client(who).storage.from(bucket)
  const photo = new Blob(['x'], { type: 'image/jpeg' })
  // Put there by the backend, so that nobody reads it as its own.
  await backend.sql(`insert into storage.objects (bucket_id, name) values ($1, $2)`, [bucket, path])
  const wrote: Demo[] = []
  const read: Demo[] = []
  for (const who of everybody) {
    // The person's name goes into the file name, as in receipt-owner.jpg, so that a refusal comes
    // from the access rules and not from a file that somebody before them put there.
    if (!(await files(who).upload(path.replace('.jpg', `-${who}.jpg`), photo)).error) wrote.push(who)
    // This opens the file that SQL inserted, not the upload of the line before, so being able to
    // write doesn't count as being able to read.
    if (!(await files(who).createSignedUrl(path, 60)).error) read.push(who)
  }
  expect(wrote).toEqual(writers)
  expect(read).toEqual(readers)
  // Called without a person, files() gives a client that isn't signed in, which may neither write
  // nor read in any of these buckets.
  expect((await files().upload(`${path}.anonymous`, photo)).error).not.toBeNull()
  expect((await files().createSignedUrl(path, 60)).error).not.toBeNull()
})

test('photos stay with the business that they were taken for when their person moves on', async () => {
  const paths = ['before', 'after'].map((name) => `incidents/${idOf('crew')}/${name}.jpg`)
  // Gives one row for the owner and one for the other business, with a true or false per path in
  // the order of paths.
  const readers = () =>
    Promise.all(
      (['owner', 'other'] as const).map(async (who) => {
        const files = backend.client(who).storage.from('project-docs')
        return (await files.createSignedUrls(paths, 60)).data!.map(({ signedUrl }) => Boolean(signedUrl))
      }),
    )
  const take = (path: string) => backend.client('crew').storage.from('project-docs').upload(path, 'x')
  await take(paths[0]!)
  await backend.sql('update profiles set employer = $2 where id = $1', [idOf('crew'), idOf('other')])
  await take(paths[1]!)
  // Read while the crew member still works elsewhere, and checked only after they are moved back,
  // so that a failed expectation doesn't leave them with the wrong employer.
  const found = await readers()
  await backend.sql('update profiles set employer = $2 where id = $1', [idOf('crew'), firm])
  expect(found).toEqual([
    [true, false],
    [false, true],
  ])
})

test('photos of what a customer signed stay, others of the same work go', async () => {
  const order = idOf('signed work')
  await backend.sql(
    `insert into work_orders (id, employer, title, client_signature) values ($1, $2, 'New valve', 'data:image/png;base64,AA==')`,
    [order, firm],
  )
  // The first is tied to the signed work order by the id in its name, the second by the photos of
  // the approved change order. The third lies in the same job folder, but no change order lists
  // it.
  const [kept, extra, loose] = [
    `${firm}/wo_${order}_1_1.jpg`,
    `${firm}/job_${job}/cr_1.jpg`,
    `${firm}/job_${job}/cr_2.jpg`,
  ]
  await backend.sql(
    `insert into change_orders (employer, job_id, title, status, photos) values ($1, $2, 'Second boiler', 'approved', $3)`,
    [firm, job, [extra]],
  )
  const files = backend.client('office').storage.from('project-docs')
  for (const path of [kept, extra, loose]) expect((await files.upload(path, 'x')).error).toBeNull()
  for (const path of [kept, extra]) {
    expect((await files.remove([path])).error?.message).toBe('This has been signed, so it stays on record.')
  }
  expect((await files.remove([loose])).data).toHaveLength(1)
})

test('a task opens no file that its author can’t read', async () => {
  // The spread comes last, so a task from the owner goes to the crew member, while anybody else
  // gives the task to themselves.
  const give = (who: Demo, doc_path: string) =>
    backend
      .client(who)
      .from('worker_tasks')
      .insert({
        employer: firm,
        worker: idOf(who),
        title: 'Read this',
        doc_path,
        ...(who === 'owner' && { worker: idOf('crew') }),
      })
  const path = `${firm}/job_${idOf('a secret job')}/contract.pdf`
  await backend.sql(`insert into storage.objects (bucket_id, name) values ('project-docs', $1)`, [path])
  const open = () => backend.client('crew').storage.from('project-docs').createSignedUrl(path, 60)
  expect((await give('crew', path)).error?.message).toBe("You don't have the right to attach this file.")
  // The refused task must not have opened the file. This has to be checked before the owner's
  // task, which does open it for the crew member.
  expect((await open()).error).not.toBeNull()
  expect((await give('owner', path)).error).toBeNull()
  expect((await open()).error).toBeNull()
})
