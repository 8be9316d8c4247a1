import type { Service } from '../context'
import { Refusal } from '../http'

export const query: Service = async () => {
  throw new Refusal(501, { message: 'not built yet' })
}
