/*
 * Runs the storage service over HTTP, mostly through the official client, against a real backend
 * with its database and folder of files. One backend serves the whole run, and before each test
 * the rows are reset to a single text file of the owner. The tests then compare three things: what
 * the client is told, what the rows hold and how many files lie on the disk. Some change rows
 * directly to stand for time that has passed or space that is used up.
 */
import { existsSync, readdirSync, readlinkSync } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { request } from 'node:http'
import { beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { idOf, startBackend, type TestBackend, tokenOf } from '../../tests/backend'
import { readRange } from './serve'

let backend: TestBackend

beforeAll(async () => {
  backend = await startBackend()
  // The policy compares the first folder of a name with the caller's id, so each person has a
  // folder of their own in both buckets. `pictures` limits size and kind; `papers` leaves both
  // null and so falls back on the defaults of the service.
  await backend.context.database.execute(`
    insert into storage.buckets (id, name, public, file_size_limit, allowed_mime_types) values
      ('pictures', 'pictures', true, 1000, '{image/*}'), ('papers', 'papers', false, null, null);
    create policy "Everybody keeps own papers" on storage.objects
      using (bucket_id in ('pictures', 'papers') and (storage.foldername(name))[1] = auth.uid()::text);
  `)
  // Vitest runs a function that `beforeAll` returns once the tests are over.
  return () => backend.close()
})

const own = `${idOf('owner')}/report 1.txt`
const bucket = (who: 'owner' | 'other' | undefined, name = 'papers') => backend.client(who).storage.from(name)
/**
 * Counts files on the disk, not rows, so that bytes left behind show up.
 */
const stored = () => readdir(backend.context.files)

beforeEach(async () => {
  // This deletes only rows. The upload that follows ends with a sweep, which takes their files off
  // the disk, so each test starts with exactly one.
  await backend.sql('delete from storage.objects')
  expect(await bucket('owner').upload(own, 'first', { contentType: 'text/plain' })).toMatchObject({ error: null })
})

describe('uploads', () => {
  test('replace a file only when asked to, and leave none behind', async () => {
    expect((await bucket('owner').upload(own, 'second')).error).toMatchObject({ status: 409, message: /exists/ })
    expect(await (await bucket('owner').download(own)).data!.text()).toBe('first')
    expect((await bucket('owner').upload(own, new Blob(['third']), { upsert: true })).error).toBeNull()
    expect(await (await bucket('owner').download(own)).data!.text()).toBe('third')
    // The second upload never got to the disk, since the trial row met the taken name before the
    // body was read. The first file was swept once the third had its row.
    expect(await stored()).toHaveLength(1)
  })

  test('keep to the rights, the size and the kinds of their bucket', async () => {
    const picture = `${idOf('owner')}/a.png`
    const image = (size: number, type = 'image/png') => new Blob(['x'.repeat(size)], { type })
    // Each entry is an upload that has already run, with the status and words expected of it. 1001
    // bytes is one more than `pictures` takes, tried once as a form (Blob) and once as a bare body
    // (Buffer). The `text/html` case shows that the type sent decides, not the ending `.png`.
    const refused = [
      [await bucket('other').upload(own, 'x', { upsert: true }), 403, /row-level security/],
      [await bucket(undefined).upload(own, 'x'), 403, /row-level security/],
      [await bucket('owner', 'pictures').upload(picture, image(1001)), 413, /larger|maximum/],
      [
        await bucket('owner', 'pictures').upload(picture, Buffer.alloc(1001), { contentType: 'image/png' }),
        413,
        /maximum allowed size/,
      ],
      [await bucket('owner', 'pictures').upload(picture, image(9, 'text/html')), 415, /text\/html/],
      [await bucket('owner', 'nowhere').upload(picture, image(9)), 404, /Bucket not found/],
      [await bucket('owner').upload(`${idOf('owner')}/ä.txt`, 'x'), 400, /Invalid key/],
    ] as const
    for (const [{ error }, status, message] of refused) {
      expect(error).toMatchObject({ status, message: expect.stringMatching(message) })
    }
    // Exactly 1000 bytes still pass: the limit itself is allowed.
    expect((await bucket('owner', 'pictures').upload(picture, image(1000))).error).toBeNull()
    // The file from `beforeEach` and this picture; the refused uploads left nothing.
    expect(await stored()).toHaveLength(2)
  })

  test('come whole out of their form, whatever is in them, and a form of a million parts takes no time', async () => {
    // Content that looks like a boundary, a blank line and a part's header, followed by bytes that
    // are no valid text. A reader that searched for loose marks or went through a string would cut
    // or change it.
    const odd = Buffer.concat([Buffer.from('\r\n--x\r\n\r\n"; filename="'), Buffer.from([0, 255, 13, 10])])
    const photo = `${idOf('owner')}/odd.bin`
    expect((await bucket('owner').upload(photo, new Blob([odd], { type: 'image/x-odd' }))).error).toBeNull()
    const came = (await bucket('owner').download(photo)).data!
    expect([Buffer.from(await came.arrayBuffer()), came.type]).toEqual([odd, 'image/x-odd'])
    const started = performance.now()
    const answer = await fetch(`${backend.url}/storage/v1/object/papers/${photo}`, {
      method: 'PUT',
      headers: {
        authorization: `Bearer ${tokenOf(backend.context, 'owner')}`,
        'content-type': 'multipart/form-data; boundary=x',
      },
      body: '--x\r\ncontent-disposition: form-data; name="a"\r\n\r\n\r\n'.repeat(500_000),
    })
    expect(answer.status).toBe(400)
    // Reading whose time grows much faster than the number of parts would break this bound.
    expect(performance.now() - started).toBeLessThan(7000)
  })

  test('are taken in to their end when refused, since browsers read the answer only then', async () => {
    const url = `${backend.url}/storage/v1/object/papers/${own}`
    // Settles with whichever comes first: an error of the connection, or the callback after the
    // last byte is handed over. A server that hung up early would give the error. The request
    // carries no sign-in, and its 30 MB are below the default limit of 50 MiB, so it is refused
    // for its rights, not its size.
    const sent = await new Promise((done) => {
      const upload = request(url, { method: 'POST' }, (answer) => answer.resume()).on('error', done)
      upload.end(Buffer.alloc(30_000_000), () => done('everything'))
    })
    expect(sent).toBe('everything')
  }, 4000)

  test('have an allowance for each business, which time adds to and deleting gives back', async () => {
    const next = `${idOf('owner')}/next.txt`
    const add = async () => (await bucket('owner').upload(next, 'too much')).error?.message
    // Both sizes are two bytes short of a round limit: 536870912 is 0.5 GiB and 5368709120 is 5
    // GiB. The eight bytes of `too much` therefore go six over. The first number of each case is
    // the age of the business in days.
    for (const [days, size, message] of [
      [
        0,
        536870910,
        'Your business has used its 0.5 GB for files. It gets more with each hour and each paid invoice: add the rest later, or delete some that you no longer need.',
      ],
      [
        8,
        5368709118,
        'Your business has used its 5 GB for files. Delete some that you no longer need, then try again.',
      ],
    ] as const) {
      await backend.sql(`update private.profiles set created_at = now() - $2 * interval '1 day' where id = $1`, [
        idOf('owner'),
        days,
      ])
      // Only the size in the metadata changes, which is enough to use up the allowance without
      // writing gigabytes.
      await backend.sql(
        `update storage.objects set metadata = jsonb_build_object('size', $2::bigint) where name = $1`,
        [own, size],
      )
      expect(await add()).toBe(message)
    }
    await bucket('owner').remove([own])
    expect(await add()).toBeUndefined()
  })

  test('of new businesses from one place fill no disk together', async () => {
    const { sql } = backend
    await sql(`update private.profiles set created_at = now() where id = $1`, [idOf('owner')])
    // 2147483640 is eight bytes short of 2 GiB, and the body sent below has sixteen, so one more
    // upload from this place goes over.
    await sql(`insert into wf.spent (who, what, amount) values ('198.51.100.7', 'bytes', 2147483640)`)
    // `place` is the sender's address and also the file name, so uploads from different places
    // don't meet as duplicates. The same `x-wf-place` goes along each time, yet the answers
    // differ: `x-forwarded-for` is what counts here.
    const add = async (place: string) => {
      const { status } = await fetch(`${backend.url}/storage/v1/object/papers/${idOf('owner')}/${place}`, {
        method: 'POST',
        headers: {
          authorization: `Bearer ${tokenOf(backend.context, 'owner')}`,
          'x-forwarded-for': place,
          'x-wf-place': '203.0.113.1',
        },
        body: 'a few more bytes',
      })
      return status
    }
    expect(await add('198.51.100.7')).not.toBe(200)
    expect(await add('203.0.113.9')).toBe(200)
    // The same place is accepted once the business is nine days old, so the shared limit holds
    // back only new ones.
    await sql(`update private.profiles set created_at = now() - interval '9 days' where id = $1`, [idOf('owner')])
    expect(await add('198.51.100.7')).toBe(200)
  })

  test('cannot leave their bucket', async () => {
    // The service key is used so that missing rights can't be the reason for a refusal.
    const headers = { authorization: `Bearer ${backend.context.keys.service}`, 'content-type': 'text/plain' }
    // `%2f` stays encoded on its way and becomes a slash only on the server. A bare `.` is
    // resolved by `fetch` itself, which leaves `/papers/` with no name; that fits no call, hence
    // 404 where the others get 400.
    for (const path of ['..%2f..%2fsecret', 'a/..%2fb', '.', 'a%00b', 'a//b', '%E0%A4%A']) {
      const url = `${backend.url}/storage/v1/object/papers/${path}`
      expect((await fetch(url, { method: 'POST', headers, body: 'x' })).status).toBe(path === '.' ? 404 : 400)
    }
    expect(await stored()).toHaveLength(1)
  })
})

describe('addresses', () => {
  test('a signed one opens the file for its time, for whoever has it', async () => {
    const { data } = await bucket('owner').createSignedUrl(own, 60)
    const answer = await fetch(data!.signedUrl)
    expect([answer.status, await answer.text()]).toEqual([200, 'first'])
    // The token names its file, so it doesn't open another path.
    expect((await fetch(data!.signedUrl.replace('report', 'other'))).status).toBe(400)
    // One second past the 60 that the link was made for. Only the date is moved, so network timers
    // go on as usual.
    vi.setSystemTime(Date.now() + 61_000)
    const late = await fetch(data!.signedUrl)
    // A browser window asks for `text/html` and gets a page to read instead of JSON.
    const inWindow = await fetch(data!.signedUrl, { headers: { accept: 'text/html,*/*' } })
    vi.useRealTimers()
    expect(late.status).toBe(400)
    expect(await inWindow.text()).toContain('<h1>This link has expired</h1>')
  })

  test('one that somebody made ends with their job, but stays in the mails that they wrote', async () => {
    const [photo, office] = [`field/${idOf('office')}/1.png`, backend.client('office')]
    const files = office.storage.from('project-docs')
    await files.upload(photo, new Blob(['tap'], { type: 'image/png' }))
    // Far more than the longest link of 90 days, which is 7,776,000 seconds; the next line asks
    // for exactly that and gets it.
    expect((await files.createSignedUrl(photo, 3_000_000_000)).error).toMatchObject({ status: 400 })
    const own = (await files.createSignedUrl(photo, 90 * 24 * 3600)).data!.signedUrl
    const mail = { to: 'dana@marlow.test', subject: 'Your visit', html: `<img src="${own}">` }
    expect((await office.functions.invoke('send-email', { body: mail })).data).toEqual({ ok: true })
    const [sent] = await backend.sql('select body from local.outbox order by id desc limit 1')
    // The link as it stands in the outbox, whose token was made anew without its maker.
    const mailed = /<img src="([^"]+)">/.exec(sent!.body)![1]!
    const open = async () => [(await fetch(own)).status, (await fetch(mailed)).status]
    expect(await open()).toEqual([200, 200])
    // The first link is read with the rights of its maker, who now sees nothing. The mailed one
    // names nobody and stays open.
    await backend.sql('update profiles set active = false where id = $1', [idOf('office')])
    expect(await open()).toEqual([404, 200])
  })

  test('several are signed at once, and only of files that the caller may read', async () => {
    // A missing file spoils only its own entry, not the whole call.
    const { data } = await bucket('owner').createSignedUrls([own, 'missing.txt'], 60, { download: 'Bericht ä.txt' })
    expect(data).toMatchObject([
      { path: own, error: null },
      { path: 'missing.txt', signedUrl: null },
    ])
    const answer = await fetch(data![0]!.signedUrl!)
    expect(answer.headers.get('content-disposition')).toBe(`attachment; filename*=UTF-8''Bericht%20%C3%A4.txt`)
    expect((await bucket('other').createSignedUrl(own, 60)).error?.status).toBe(404)
    expect((await bucket('other').download(own)).error).not.toBeNull()
    // Rows that the policy hides are not matched, so the delete succeeds with an empty list
    // instead of an error.
    expect((await bucket('other').remove([own])).data).toEqual([])
  })

  test('a public one opens what lies in a public bucket, never a page of somebody else', async () => {
    const path = `${idOf('owner')}/logo.svg`
    await bucket('owner', 'pictures').upload(path, new Blob(['<svg/>'], { type: 'image/svg+xml' }))
    const answer = await fetch(bucket(undefined, 'pictures').getPublicUrl(path).data.publicUrl)
    expect(answer.status).toBe(200)
    expect(answer.headers.get('x-content-type-options')).toBe('nosniff')
    expect(answer.headers.get('content-disposition')).toMatch(/^attachment/)
    // A private bucket answers as if the file didn't exist.
    expect((await fetch(bucket(undefined).getPublicUrl(own).data.publicUrl)).status).toBe(404)
  })

  test('a part of a file is answered as a part', async () => {
    const { data } = await bucket('owner').createSignedUrl(own, 60)
    const answer = await fetch(data!.signedUrl, { headers: { range: 'bytes=1-2' } })
    expect([answer.status, answer.headers.get('content-range'), await answer.text()]).toEqual([
      206,
      'bytes 1-2/5',
      'ir',
    ])
    // Of five bytes, the last two are 3 to 4, as is everything from 3 on. A start at 9 lies past
    // the end and `x` is no range, so both give null, which means the whole file.
    expect([readRange('bytes=-2', 5), readRange('bytes=3-', 5), readRange('bytes=9-', 5), readRange('x', 5)]).toEqual([
      { start: 3, end: 4 },
      { start: 3, end: 4 },
      null,
      null,
    ])
  })
})

function openFiles(): string {
  const links = readdirSync('/proc/self/fd').map((name) => `/proc/self/fd/${name}`)
  // A descriptor can be closed between the listing and this look, as the one of the listing itself
  // is; `existsSync` passes over those.
  return links.map((link) => existsSync(link) && readlinkSync(link)).join()
}

test.runIf(existsSync('/proc/self/fd'))('a download that is broken off closes its file', async () => {
  // Large enough that the file is still being read after the first chunk arrives.
  await bucket('owner').upload(own, Buffer.alloc(20_000_000), { upsert: true })
  const { data } = await bucket('owner').createSignedUrl(own, 60)
  const stop = new AbortController()
  const answer = await fetch(data!.signedUrl, { signal: stop.signal })
  await answer.body!.getReader().read()
  expect(openFiles()).toContain(backend.context.files)
  stop.abort()
  // The server learns of the break a little later, so this asks again until the file is closed.
  await expect.poll(openFiles).not.toContain(backend.context.files)
})

test('a file goes when its row is deleted in the database', async () => {
  await backend.sql(`delete from storage.objects where name = $1`, [own])
  // The row was deleted past the service, so its file waits for the next sweep, which this upload
  // brings about.
  await bucket('owner').upload(own, 'again')
  expect(await stored()).toHaveLength(1)
})
