/*
 * Walks an embedded backend through three amounts of free disk space by faking what `statfsSync`
 * reports, with no real disk filled. With nothing left, writes are refused while reads go on; with
 * 64 MB, signing in, a check-in and deleting still work; with 300 MB, rows are written but uploads
 * are refused. The steps build on each other's rows, so their order matters.
 */
import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { expect, onTestFinished, test, vi } from 'vitest'
import { backendForTest, idOf, PASSWORD } from '../tests/backend'
import { firm } from './seed/world'

/** Takes the room from the disk but for some megabytes, or gives it back. */
function fill(full: boolean, left = 0): void {
  // Read before the spy goes in, so `fill(false)` has to come between two calls of `fill(true)`:
  // otherwise `real` would already be the fake.
  const real = fs.statfsSync
  if (full)
    vi.spyOn(fs, 'statfsSync').mockImplementation(
      (path) => ({ ...real(path), bavail: left * 1024, bsize: 1024 }) as any,
    )
  else vi.restoreAllMocks()
  // Those who imported the function by its name get it anew, too.
  syncBuiltinESMExports()
}

test.skipIf(process.env.TEST_DATABASE_URL)(
  'a full disk refuses writes, and they go on once there is room',
  async () => {
    const backend = await backendForTest()
    const owner = backend.client('owner')
    const add = (name: string) => owner.from('customers').insert({ owner: firm, name })
    const names = async () => (await owner.from('customers').select('name').like('name', 'Disk %')).data
    expect((await add('Disk 1')).error).toBeNull()
    // Registered before the first `fill(true)`, so a failing expectation can't leave the fake in
    // place.
    onTestFinished(() => fill(false))
    fill(true)
    expect(await add('Disk 2')).toMatchObject({
      status: 503,
      error: { message: expect.stringMatching(/disk.*is full/) },
    })
    expect(await names()).toEqual([{ name: 'Disk 1' }])
    expect(await (await fetch(`${backend.url}/health`)).json()).toMatchObject({
      ok: false,
      message: expect.stringContaining('disk'),
    })
    // What is left is for those who make room.
    fill(false)
    fill(true, 64)
    expect((await add('Disk 2')).error).not.toBeNull()
    const { auth } = backend.client()
    expect((await auth.signInWithPassword({ email: 'owner@demo.test', password: PASSWORD })).error).toBeNull()
    const alone = { employer: firm, worker: idOf('crew'), due_at: new Date().toISOString() }
    expect((await backend.client('crew').from('safety_checkins').insert(alone)).error).toBeNull()
    // Who starts the server then gets that far, too.
    await backendForTest()
    expect((await owner.from('customers').delete().eq('name', 'Disk 1').select('id')).data).toHaveLength(1)
    fill(false)
    fill(true, 300)
    const file = await owner.storage.from('documents').upload(`${firm}/a.txt`, 'a')
    expect(file.error?.message).toContain('almost full')
    expect((await add('Disk 3')).error).toBeNull()
    // Only Disk 3 is left: Disk 1 was deleted and Disk 2 was refused both times.
    expect(await names()).toHaveLength(1)
  },
)
