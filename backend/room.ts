import { AsyncLocalStorage } from 'node:async_hooks'
import { randomBytes } from 'node:crypto'
import { rmSync, statfsSync } from 'node:fs'
import { rename, stat, writeFile } from 'node:fs/promises'

const MB = 1024 * 1024
/** Below this no new files are taken: the rest is for what people write. */
const FOR_FILES = 512 * MB
/** What one statement may write at most, and some more. Once the disk is full in the middle of one, the database is stuck. */
const SPARE = 128 * MB
/** What signing in, clocking in and deleting need. */
const LEAST = 32 * MB
/** A file that is there to be deleted: when something else has filled the disk, the server still starts, and room can be made. */
const RESERVE = 256 * MB

function roomOn(folder: string): number {
  const { bavail, bsize } = statfsSync(folder)
  return bavail * bsize
}

/** Whether the disk has no room left for another write. */
export function isFull(folder: string): boolean {
  return roomOn(folder) < SPARE
}

/** Whether the disk is so full that it takes no more files, this one among them. */
export function isScarce(folder: string, size = 0): boolean {
  return roomOn(folder) - size < FOR_FILES
}

export const SCARCE =
  'The disk of the server is almost full: no new files are taken, and soon nothing at all. Delete what isn’t needed, or give it more room.'

const essential = new AsyncLocalStorage<true>()

/** Runs what has to go on when the disk is full. It writes little. */
export function asEssential<T>(work: () => T): T {
  return essential.run(true, work)
}

/** Whether there is room for the little that these write, and for the engine to tidy up. Without it the engine breaks. */
export function hasLittle(folder: string): boolean {
  return roomOn(folder) >= LEAST
}

/** Whether this may write all the same. */
export function mayWriteLittle(folder: string): boolean {
  return essential.getStore() === true && hasLittle(folder)
}

const reserveOf = (folder: string) => `${folder}.reserve`

export function useReserve(folder: string): void {
  rmSync(reserveOf(folder), { force: true })
}

/** Lays the reserve by while there is plenty of room. */
export async function keepReserve(folder: string): Promise<void> {
  const file = reserveOf(folder)
  if (roomOn(folder) < FOR_FILES + 2 * RESERVE || (await stat(file).catch(() => null))) return
  await writeFile(`${file}.new`, filling())
  await rename(`${file}.new`, file)
}

/** Some disks keep nothing of a file that is all zeros. It comes in pieces: a small server hasn't the memory for all of it. */
function* filling() {
  for (let piece = 0; piece < RESERVE / MB; piece++) yield randomBytes(MB)
}
