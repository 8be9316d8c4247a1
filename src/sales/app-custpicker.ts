import { publish } from '../core/namespace'
import { mountCustomerPicker } from './pickers/customers'
import { mountItemPicker } from './pickers/items'

/** Fields that find customers and items. Loaded after the core and before whatever mounts them. */
const pickers = { mountCustomerPicker, mountItemPicker }

type Pickers = typeof pickers

declare module '../core/namespace' {
  interface Namespace extends Partial<Pickers> {}
}

publish(pickers)
