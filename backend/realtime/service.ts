import type { Server } from 'node:http'
import type { Context } from '../context'

/** Opens the live feeds beside the HTTP services; answers how to close them. */
export async function feeds(_server: Server, _context: Context): Promise<() => Promise<void>> {
  return async () => {}
}
