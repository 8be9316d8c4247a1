import { expect, test, vi } from 'vitest'
import { backendForTest } from '../tests/backend'
import { firm } from './seed/world'

const disk = vi.hoisted(() => ({ full: false }))
vi.mock('./disk', async (original) => ({ ...(await original<object>()), isFull: () => disk.full }))

test.skipIf(process.env.TEST_DATABASE_URL)(
  'a full disk refuses writes, and they go on once there is room',
  async () => {
    const backend = await backendForTest()
    const owner = backend.client('owner')
    const add = (name: string) => owner.from('customers').insert({ owner: firm, name })
    const names = async () => (await owner.from('customers').select('name').like('name', 'Disk %')).data
    expect((await add('Disk 1')).error).toBeNull()
    disk.full = true
    expect(await add('Disk 2')).toMatchObject({
      status: 503,
      error: { message: expect.stringMatching(/disk.*is full/) },
    })
    expect(await names()).toEqual([{ name: 'Disk 1' }])
    disk.full = false
    expect((await add('Disk 3')).error).toBeNull()
    expect(await names()).toHaveLength(2)
  },
)
