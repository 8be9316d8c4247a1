/*
 * Tries the device helpers in a real browser page: photos, signatures, barcodes, dictation,
 * positions, ids, dates and the stored shift. The tests open a page through one helper, which
 * loads the modules and puts two tools for pictures on the window. What the machine lacks is
 * replaced inside the page, as the camera, the detector and the speech recognition. Promises that
 * wait for a person are kept on the window, so that the test can act in between and read them
 * afterwards.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { idOf } from '../../../backend/seed/world'
import { backendForTest } from '../../../tests/backend'
import { type OpenOptions, PHONE } from '../../../tests/browser'
import { workbench } from '../../../tests/workbench'

test('a photo is made small, marked up, stored once and shown again from its reference', async () => {
  const page = await open({ ...PHONE, as: 'crew', expectedErrors: /status of 404/ })
  // The longer side comes down to 1100 and the other follows: 4000 × 3000 shrinks by 0.275 to 1100
  // × 825. What is smaller already, as 800 × 600, keeps its size.
  const sizes = [
    [4000, 3000],
    [3000, 4000],
    [2000, 2000],
    [800, 600],
  ]
  const small = await page.evaluate(async (list) => {
    const measured: unknown[] = []
    for (const [width, height] of list) {
      const { WF, picture, sizeOf } = window as any
      const photo = await WF.downscalePhoto(await picture(width, height))
      measured.push([photo.slice(0, 15), await sizeOf(photo)])
    }
    return measured
  }, sizes)
  expect(small).toEqual([
    ['data:image/jpeg', [1100, 825]],
    ['data:image/jpeg', [825, 1100]],
    ['data:image/jpeg', [1100, 1100]],
    ['data:image/jpeg', [800, 600]],
  ])
  // A file that can't be read as a picture gives an empty text, not an error.
  expect(await page.evaluate(() => (window as any).WF.downscalePhoto(new Blob(['no picture'])))).toBe('')

  await page.evaluate(async () => {
    const { WF, picture } = window as any
    const held = window as any
    held.photo = await WF.downscalePhoto(await picture(4000, 3000))
    // Not awaited here: it settles only once the editor is done with, and the strokes below have
    // to come first.
    held.marked = WF.openPhotoMarkup(held.photo)
  })
  const surface = page.locator('.photo-editor canvas')
  const red = () =>
    surface.evaluate((canvas: HTMLCanvasElement) => {
      const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height)
      let count = 0
      // Four bytes make a pixel. White fails on its green and black on its red, so what counts is
      // the pen's colour.
      for (let at = 0; at < data.length; at += 4) if (data[at]! > 240 && data[at + 1]! < 90) count++
      return count
    })
  await stroke(page, surface)
  expect(await red()).toBeGreaterThan(1000)
  await page.click('text=Clear')
  expect(await red()).toBe(0)
  // Escape must not throw the drawing away: the next stroke and the button work only if the editor
  // is still open.
  await page.keyboard.press('Escape')
  await stroke(page, surface)
  await page.click('text=Use this photo')

  const reference = await page.evaluate(async () => {
    const held = window as any
    const marked = await held.marked
    return [marked === held.photo, await held.WF.storePhoto(marked, 'visits')]
  })
  // The marked photo differs from the one put in, and its reference names the folder given and the
  // person signed in.
  expect(reference).toEqual([false, expect.stringMatching(`^project-docs:visits/${idOf('crew')}/[a-z0-9]+\\.jpg$`)])
  const again = await page.evaluate(async (stored) => {
    const { WF, sizeOf } = window as any
    document.body.innerHTML = `<img data-photo-ref="${stored}" style="display:none"><img data-photo-ref="project-docs:none.jpg">`
    await WF.hydratePhotos()
    const [image, missing] = document.images
    return [await WF.storePhoto(stored), image!.style.display, await sizeOf(image!.src), missing!.src]
  }, reference[1] as string)
  // Storing a reference again gives back the same one. The photo that was found becomes visible in
  // its full size, the missing one gets no address.
  expect(again).toEqual([reference[1], '', [1100, 825], ''])

  const opening = page.waitForEvent('popup')
  await page.evaluate((stored) => (window as any).WF.openPhoto(stored, 'Leak <3rd floor>'), reference[1] as string)
  const viewer = await opening
  // The angle brackets of the caption don't get into the title.
  expect(await viewer.title()).toBe('Leak 3rd floor')
  await expect.poll(() => viewer.locator('img').evaluate((image: any) => image.naturalWidth)).toBe(1100)
  await page.evaluate(() => (window as any).WF.openPhoto('project-docs:none.jpg'))
  expect(await page.textContent('.toast')).toBe('Photo not available.')
  // Still the page and the first viewer: a photo that is missing leaves no empty window behind.
  expect(page.context().pages()).toHaveLength(2)

  await page.context().setOffline(true)
  const kept = await page.evaluate(async () => {
    const { WF, photo } = window as any
    return (await WF.storePhoto(photo)) === photo
  })
  // Without a connection the photo itself comes back in place of a reference, so it isn't lost.
  expect(kept).toBe(true)
})

test('a photo that took minutes to take counts', async () => {
  const page = await open({})
  // Installed before the picking starts, so that a timer set there runs on this clock and would go
  // off within the ten minutes below.
  await page.clock.install()
  const choosing = page.waitForEvent('filechooser')
  const picked = page.evaluate(async () => {
    const { pickPhotos } = await load('/src/core/device/photos.ts')
    return (await pickPhotos()).map(({ name }: File) => name)
  })
  const chooser = await choosing
  await page.clock.runFor('10:00')
  await chooser.setFiles({ name: 'upstairs.jpg', mimeType: 'image/jpeg', buffer: Buffer.from('photo') })
  expect(await picked).toEqual(['upstairs.jpg'])
})

test('a finger signs on a phone', async () => {
  const page = await open({ ...PHONE, markup: '<canvas id="pad"></canvas><button id="clear">Clear</button>' })
  const pad = page.locator('#pad')
  const state = () => pad.evaluate((canvas: any) => [canvas.width > 240, canvas.height, canvas._drawn])
  await page.evaluate(() => {
    const { WF, pad, clear } = window as any
    WF.attachSigPad(pad, clear)
  })
  expect(await state()).toEqual([true, 130, false])
  const place = (await pad.boundingBox())!
  // A tap without a movement is no signature.
  await page.touchscreen.tap(place.x + 20, place.y + 20)
  expect(await state()).toEqual([true, 130, false])
  // Playwright's touchscreen only taps. A finger that moves has to be sent through the browser's
  // own protocol.
  const finger = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', points: number[][]) =>
    finger.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: points.map(([x, y]) => ({ x: place.x + x!, y: place.y + y! })),
    })
  await touch('touchStart', [[30, 60]])
  // The line goes up and down: x of 60, 120 and 200 gives y of 70, 80 and 60.
  for (const x of [60, 120, 200]) await touch('touchMove', [[x, 60 + (x % 50)]])
  await touch('touchEnd', [])
  expect(await state()).toEqual([true, 130, true])
  // The finger drew and did not scroll the page.
  expect(await page.evaluate(() => window.scrollY)).toBe(0)
  await page.click('#clear')
  expect(await state()).toEqual([true, 130, false])
})

test('a barcode is read by the camera or typed', async () => {
  const page = await open({})
  // The void keeps the page from handing back the promise, which would make the test wait for a
  // scan that it has yet to answer.
  const scan = () => page.evaluate(() => void ((window as any).code = (window as any).WF.scanBarcode()))
  const code = () => page.evaluate(() => (window as any).code)
  // Without a detector the code is asked for in a dialog.
  await page.evaluate(() => {
    ;(window as any).BarcodeDetector = undefined
  })
  await scan()
  await page.fill('#dlg-code', '  0628 ')
  await page.click('text=Use code')
  expect(await code()).toBe('0628')

  await page.evaluate(() => {
    const camera = document.createElement('canvas')
    camera.getContext('2d')
    const stream = camera.captureStream()
    // The first look sees nothing, the second fails and the third finds the code, after pauses of
    // 400, 180 and 180 milliseconds.
    const seen = [[], new Error('blurred'), [{ rawValue: ' 77123 ' }]]
    Object.assign(window, {
      stream,
      BarcodeDetector: class {
        async detect() {
          const next = seen.shift() ?? []
          if (next instanceof Error) throw next
          return next
        }
      },
    })
    navigator.mediaDevices.getUserMedia = async () => stream
  })
  await scan()
  expect(await code()).toBe('77123')
  // A stream is active while one of its tracks runs, so this shows that the camera was let go.
  expect(await page.evaluate(() => (window as any).stream.active)).toBe(false)
  expect(await page.locator('.scanner').count()).toBe(0)
  // Nothing is left to be seen now, so only Escape ends this scan.
  await scan()
  await page.keyboard.press('Escape')
  expect(await code()).toBeNull()

  await page.evaluate(() => {
    navigator.mediaDevices.getUserMedia = () => Promise.reject(new Error('Permission denied'))
  })
  await scan()
  expect(await code()).toBeNull()
  expect(await page.textContent('.toast')).toBe("Couldn't open the camera: Permission denied")
})

test('what is said is written behind what stands in the field', async () => {
  const page = await open({ markup: '<textarea id="note">Valve replaced.  </textarea>' })
  await page.evaluate(() => {
    // Stands in for the browser's recognition. The results start to be new at index 1, so "old"
    // must not be written again.
    const { WF, note } = window as any
    ;(window as any).SpeechRecognition = class {
      start() {
        ;(window as any).heard = (...words: string[]) =>
          (this as any).onresult({ resultIndex: 1, results: ['old', ...words].map((transcript) => [{ transcript }]) })
      }
      stop() {}
    }
    WF._attachVoice(note)
    // Attaching twice must not give the field a second button.
    WF._attachVoice(note)
  })
  const button = page.locator('.voice')
  expect(await button.allTextContents()).toEqual(['🎤 Hold to talk'])
  await button.hover()
  await page.mouse.down()
  expect(await button.textContent()).toBe('🔴 Listening… (release)')
  await page.evaluate(() => (window as any).heard(' Leak', ' is gone '))
  await page.mouse.up()
  expect(await button.textContent()).toBe('🎤 Hold to talk')
  // The blanks at the end of the note and around the words heard come down to one between them.
  expect(await page.inputValue('#note')).toBe('Valve replaced. Leak is gone')
})

test('positions, ids, dates and the open shift', async () => {
  const page = await open({
    geolocation: { latitude: 51.04473312, longitude: -114.07188 },
    permissions: ['geolocation'],
    timezoneId: 'Pacific/Auckland',
  })
  const answers = await page.evaluate(async () => {
    const { WF } = window as any
    const made = [WF._uuid()]
    // From here the browser has no generator of its own, and the second id must have the same form
    // as the first.
    Object.defineProperty(crypto, 'randomUUID', { value: undefined })
    made.push(WF._uuid())
    WF._setOpenShift('sam', { id: 1 })
    localStorage.setItem(WF._osKey('joe'), '{broken')
    // Months count from 0, so 1 is February, and 12 runs on into January of the next year with its
    // 31 days. The day is taken at half past midnight in Auckland, when it is still 4 March in
    // UTC.
    return {
      here: await WF.getLoc(),
      degree: WF.geoDistM(50, -114, 51, -114),
      same: WF.geoDistM('50', -114, 50, -114),
      unknown: WF.geoDistM(50, null, 51, -114),
      links: [String(WF.mapLink(51, 0)), String(WF.mapLink(null, 0))],
      ids: made.every((id) => /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/.test(id)),
      day: WF._ymd(new Date(2025, 2, 5, 0, 30)),
      months: [WF._daysInMonth(2024, 1), WF._daysInMonth(2025, 1), WF._daysInMonth(2024, 12)],
      shifts: [WF._getOpenShift('sam'), WF._getOpenShift('joe'), WF._getOpenShift('ann')],
    }
  })
  // One degree of latitude on a sphere with a radius of 6,371 km is 111,195 metres. The position
  // is rounded to six decimals. A shift that is stored broken reads like none.
  expect(answers).toEqual({
    here: { lat: 51.044733, lng: -114.07188 },
    degree: 111195,
    same: 0,
    unknown: null,
    links: [expect.stringContaining('51%2C0" target="_blank" rel="noopener">'), '—'],
    ids: true,
    day: '2025-03-05',
    months: [29, 28, 31],
    shifts: [{ id: 1 }, null, null],
  })
  // Without the permission there is no position, but no error either.
  await page.context().clearPermissions()
  expect(await page.evaluate(() => (window as any).WF.getLoc())).toBeNull()
})

async function open(options: OpenOptions & { markup?: string }): Promise<Page> {
  const page = await workbench(await backendForTest(), options)
  await page.evaluate(async () => {
    await load('/src/business/index.ts')
    await load('/src/core/device/index.ts')
    const sizeOf = async (address: string) => {
      const image = new Image()
      image.src = address
      await image.decode()
      return [image.naturalWidth, image.naturalHeight]
    }
    const picture = (width: number, height: number) => {
      const canvas = Object.assign(document.createElement('canvas'), { width, height })
      // Only the left half is filled, so the picture isn't all of one colour.
      canvas.getContext('2d')!.fillRect(0, 0, width / 2, height)
      return new Promise((done) => canvas.toBlob(done))
    }
    Object.assign(window, { sizeOf, picture })
  })
  return page
}

async function stroke(page: Page, surface: ReturnType<Page['locator']>): Promise<void> {
  const place = (await surface.boundingBox())!
  await page.mouse.move(place.x + 40, place.y + 40)
  await page.mouse.down()
  // In steps, so that the editor gets several movements, as from a hand, and not one jump.
  await page.mouse.move(place.x + 200, place.y + 120, { steps: 8 })
  await page.mouse.up()
}
