import type { Context } from '../context'

export async function outbox(_request: Request, _context: Context): Promise<Response> {
  return new Response('')
}
