import { rm } from 'node:fs/promises'
import { connect, createServer, type Server } from 'node:net'
import { StartFailure } from './start-failure'

/**
 * Keeps a folder to this process: two databases at work in one folder destroy it. What holds it is a socket beside the
 * folder, which the system closes with the process, however that ends. Answers how to let go.
 */
export async function holdFolder(folder: string): Promise<() => Promise<void>> {
  const address = process.platform === 'win32' ? `\\\\.\\pipe\\${folder.replace(/\W/g, '-')}` : `${folder}.lock`
  const holder = createServer((socket) => socket.destroy())
  let fault = await listen(holder, address)
  if (fault === 'EADDRINUSE' && !(await answers(address))) {
    // Left behind by a process that was killed.
    await rm(address, { force: true })
    fault = await listen(holder, address)
  }
  if (fault === 'EADDRINUSE') {
    throw new StartFailure(`Another Wrenfold is running on the data in ${folder}.
End it first, or name another folder in the setting WRENFOLD_DATA.`)
  }
  // Some disks know no sockets, and very long paths fit none: there it goes without.
  if (fault) return async () => {}
  holder.unref()
  return () => new Promise((done) => holder.close(() => done()))
}

function listen(holder: Server, address: string): Promise<string | undefined> {
  return new Promise((done) => {
    holder.once('error', (error: NodeJS.ErrnoException) => done(error.code))
    holder.listen(address, () => done(undefined))
  })
}

function answers(address: string): Promise<boolean> {
  return new Promise((done) => {
    const socket = connect(address, () => done(true))
    socket.on('error', () => done(false))
    socket.on('connect', () => socket.destroy())
  })
}
