import { supa } from '../core/client'

/** What a business calls itself in messages to its customers. They go out without a name when it can't be read. */
export async function businessName(owner: string): Promise<string> {
  const { data } = await supa.from('profiles').select('business, full_name').eq('id', owner).maybeSingle()
  return data?.business || data?.full_name || ''
}
