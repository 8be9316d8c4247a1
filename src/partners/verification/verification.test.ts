/*
 * Tests the verification of partners in a browser and against a backend of each test's own. The
 * first test walks the page from the agreement to the review, the second calls the video copy
 * directly while parts of the browser are spoiled, and the third asks the backend without a page.
 * They all put the partner back to pending first, and the two with a page use a clip that the
 * browser has recorded itself, since the copy needs something it can play.
 */
import { open, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { leftPapers } from '../../../backend/left-papers'
import { expectAccessible } from '../../../tests/accessibility'
import { backendForTest, idOf, type TestBackend } from '../../../tests/backend'
import { openPage } from '../../../tests/browser'

const partner = idOf('affiliate')
/**
 * 60 × 1024 × 1024 bytes, the same limit that the form checks.
 */
const LARGEST = 62_914_560

/**
 * The changes are pasted into the statement as SQL. By default they take the agreement back, so
 * the page starts at its first card.
 */
const begin = ({ sql }: TestBackend, changes = 'agreement_accepted_at = null') =>
  sql(`update affiliate_profiles set kyc_status = 'pending', ${changes} where user_id = $1`, [partner])

/** A second of colours, as this browser records it. */
async function recordVideo(page: Page): Promise<Buffer> {
  const bytes = await page.evaluate(async () => {
    const canvas = document.createElement('canvas')
    const surface = canvas.getContext('2d')!
    const recorder = new MediaRecorder(canvas.captureStream(24))
    // The handler is set before the recording starts. Without a time slice the data comes in one
    // piece after stop().
    const recorded = new Promise<Blob>((resolve) => {
      recorder.ondataavailable = ({ data }) => resolve(data)
    })
    recorder.start()
    for (let frame = 0; frame < 30; frame++) {
      surface.fillStyle = `hsl(${frame * 12} 80% 50%)`
      surface.fillRect(0, 0, canvas.width, canvas.height)
      // Waiting for a frame lets the stream pick up the colours; a loop without it would be over
      // before anything was captured.
      await new Promise(requestAnimationFrame)
    }
    recorder.stop()
    // A page can hand back plain values but no Blob, hence the list of numbers.
    return [...new Uint8Array(await (await recorded).arrayBuffer())]
  })
  return Buffer.from(bytes)
}

test('a partner agrees to the terms, sends the papers and waits for the review', async () => {
  const backend = await backendForTest()
  await begin(backend)
  // The request that is aborted further down makes the browser log this error.
  const page = await openPage(backend, 'affiliate-kyc.html', { as: 'affiliate', expectedErrors: /ERR_FAILED/ })
  const accept = page.getByRole('button', { name: 'Accept & continue' })
  expect(await accept.isDisabled()).toBe(true)
  await expectAccessible(page)
  await page.getByLabel("I've read this Partner Agreement").check()
  await accept.click()

  const send = page.getByRole('button', { name: 'Submit for verification' })
  // The first complaint is about the date of birth, so the name field is already filled at this
  // point.
  await send.click()
  await page.getByText('Enter your date of birth.').waitFor()
  await expectAccessible(page)
  await page.getByLabel('Date of birth').fill('1979-04-02')
  await page.getByLabel('Country of residence').fill('Canada')
  const photo = { mimeType: 'image/jpeg', buffer: Buffer.from('photo') }
  await page.locator('#k-id1').setInputFiles({ name: 'PASSPORT.JPEG', ...photo })
  await page.locator('#k-id2').setInputFiles({ name: 'licence', ...photo })
  const long = join(tmpdir(), `${Date.now()}.webm`)
  onTestFinished(() => rm(long))
  await writeFile(long, '')
  const file = await open(long, 'r+')
  // Stretches the empty file to one byte over the limit without writing its content. It is handed
  // over by path, which spares sending 60 MB through the test's connection.
  await file.truncate(LARGEST + 1)
  await file.close()
  await page.locator('#k-video').setInputFiles(long)
  await send.click()
  await page.getByText('Your video is over 60 MB').waitFor()
  // The upper-case ending is deliberate input: the stored name below has it in lower case.
  const face = { name: 'face.MOV', mimeType: 'video/quicktime', buffer: await recordVideo(page) }
  await page.locator('#k-video').setInputFiles(face)

  // The connection drops at the very end. What has arrived isn't sent again.
  await page.route('**/rpc/submit_affiliate_kyc', (route) => route.abort(), { times: 1 })
  // The route aborts one request, so this try fails after its uploads and the next one gets
  // through.
  await send.click()
  await page.getByText("Couldn't submit: the connection dropped.").waitFor()
  await send.click()
  await page.getByText('Your identity is under review').waitFor()
  // Ordered by time, the rows show the order of the uploads. Four rows after two tries prove that
  // nothing was sent twice.
  const stored = await backend.sql(
    `select name, metadata ->> 'cacheControl' as kept from storage.objects where bucket_id = 'kyc-docs' order by created_at`,
  )
  expect(new Set(stored.map(({ kept }) => kept))).toEqual(new Set(['max-age=0']))
  // N stands for the 13 digits in a stored name. A file without a dot, such as 'licence', gives
  // its whole name as the ending, and the video appears as .mov and as its .webm copy.
  const names = ['id1_N.jpeg', 'id2_N.licence', 'video_original_N.mov', 'video_N.webm']
  expect(stored.map(({ name }) => name.replace(/\d{13}/, 'N'))).toEqual(names.map((name) => `${partner}/${name}`))
  const [sent] = await backend.sql('select * from affiliate_profiles where user_id = $1', [partner])
  expect(sent).toMatchObject({ kyc_status: 'submitted', kyc_video_path: stored[3]!.name, agreement_version: 'v1' })
})

test('the copy of a video for the review ends once, however it ends', async () => {
  const backend = await backendForTest()
  await begin(backend)
  const page = await openPage(backend, 'affiliate-kyc.html', { as: 'affiliate' })
  // The function is published by a module that the page loads late.
  await page.waitForFunction(() => 'affTranscodeVideo' in window.WF)
  const video = [...(await recordVideo(page))]
  // Makes a copy in the page with one part of the browser spoiled, and counts how often an object
  // address is released. The result must be 1 however the copy ends.
  const copy = (bytes: number[], spoil = '') =>
    page.evaluate(
      async ([bytes, spoil]) => {
        let released = 0
        const release = URL.revokeObjectURL
        URL.revokeObjectURL = () => released++
        const { MediaRecorder } = window
        const { play } = HTMLMediaElement.prototype
        if (spoil === 'no recorder') Reflect.deleteProperty(window, 'MediaRecorder')
        if (spoil === 'not played') HTMLMediaElement.prototype.play = () => Promise.reject(new Error('no'))
        // Playing seems to succeed, but the video never runs and so never ends. Only the time
        // limit can finish this copy.
        if (spoil === 'never ends') HTMLMediaElement.prototype.play = async () => {}
        const file = new File([new Uint8Array(bytes)], 'my.face.mov', { type: 'video/quicktime' })
        const answer = await window.WF.affTranscodeVideo!(file)
        // The same page serves the next call, so what was spoiled is put back.
        Object.assign(window, { MediaRecorder })
        Object.assign(HTMLMediaElement.prototype, { play })
        URL.revokeObjectURL = release
        return { name: answer.name, type: answer.type, released }
      },
      [bytes, spoil] as const,
    )
  // What a failed copy answers: the file as it came, with its own name and type.
  const recorded = { name: 'my.face.mov', type: 'video/quicktime', released: 1 }
  expect(await copy(video)).toEqual({ name: 'my.face.webm', type: 'video/webm', released: 1 })
  // Three bytes are no video, so the player reports an error instead of loading.
  expect(await copy([1, 2, 3])).toMatchObject(recorded)
  expect(await copy(video, 'no recorder')).toMatchObject(recorded)
  expect(await copy(video, 'not played')).toMatchObject(recorded)
  // The clock is replaced only now, because the copies above need real time to play.
  await page.clock.install()
  const endless = copy(video, 'never ends')
  let isOver = false
  endless.finally(() => (isOver = true))
  // Each look moves the page's time on by 10 seconds until the copy gives up, so its limit of 30
  // seconds needn't be waited out.
  await expect.poll(async () => isOver || page.clock.fastForward(10_000).then(() => isOver)).toBe(true)
  expect(await endless).toMatchObject(recorded)
})

test('the file store takes 60 MB and not a byte more, and only papers of the partner are sent for review', async () => {
  const backend = await backendForTest()
  await begin(backend, 'agreement_accepted_at = now()')
  const client = backend.client('affiliate')
  const keep = (name: string, size = 1) =>
    client.storage
      .from('kyc-docs')
      .upload(`${partner}/${name}`, new Blob([new Uint8Array(size)], { type: 'video/mp4' }))
  // Together these two pin the limit: 62,914,561 bytes are refused and 62,914,560 are taken.
  expect((await keep('video_2.mp4', LARGEST + 1)).error?.message).toMatch(/maximum allowed size/)
  expect((await keep('video_1.mp4', LARGEST)).error).toBeNull()
  await keep('id1_1.mp4')
  await keep('id2_1.mp4')
  // Everything but the second ID stays valid, so a refusal can be put down to that path.
  const send = async (second: string) => {
    const { error } = await client.rpc('submit_affiliate_kyc', {
      p_legal_name: 'Rhys Owen Delaney',
      p_dob: '1979-04-02',
      p_country: 'Canada',
      p_id1_type: 'Passport',
      p_id1_path: `${partner}/id1_1.mp4`,
      p_id2_type: "Driver's licence",
      p_id2_path: second,
      p_video_path: `${partner}/video_1.mp4`,
    })
    return error?.message
  }
  const foreign = `${idOf('recruit')}/id2_1.jpg`
  // The foreign file does exist in the store, so it is refused for whose it is and not for being
  // absent.
  await backend.sql(`insert into storage.objects (bucket_id, name) values ('kyc-docs', $1)`, [foreign])
  // Somebody else's paper, the first ID given twice, and a file that was never stored.
  for (const path of [foreign, `${partner}/id1_1.mp4`, `${partner}/gone.jpg`]) {
    expect(await send(path)).toMatch(/attach both IDs/)
  }

  // Papers wait for the decision; what a try that failed left behind goes after a day.
  const left = async () => {
    await leftPapers.run(backend.context)
    return (await backend.sql(`select name from storage.objects where bucket_id = 'kyc-docs'`)).length
  }
  // One video, two IDs and the foreign file; the video that was too large left nothing.
  expect(await left()).toBe(4)
  expect(await send(`${partner}/id2_1.mp4`)).toBeUndefined()
  await backend.sql(`update storage.objects set updated_at = now() - interval '25 hours' where bucket_id = 'kyc-docs'`)
  // All four are now older than a day. The three that were submitted stay, and the foreign one
  // goes.
  expect(await left()).toBe(3)
  // Back at pending, the papers no longer wait for a decision, so their age counts again.
  await begin(backend)
  expect(await left()).toBe(0)
})
