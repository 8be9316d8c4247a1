export { addOlder } from '../core/lists/older'
