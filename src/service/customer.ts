import { likeLiterally, withName } from '../business/name-match'
import { supa } from '../core/client'

/** The first customer of a business with a name, however it is spelt in capitals. */
export async function customerNamed(business: string, name: string | null | undefined) {
  if (!name?.trim()) return null
  const { data, error } = await supa
    .from('customers')
    .select('id, name, email, phone, mobile')
    .eq('owner', business)
    .ilike('name', likeLiterally(name.trim()))
    .order('created_at')
  if (error) throw new Error(error.message)
  return withName(data, name)
}
