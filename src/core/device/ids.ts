import { randToken } from '../page'

/** An id made on the device, so that a write sent twice changes one row and makes none twice. */
export function uuid(): string {
  // Browsers offer a generator of their own to pages on secure addresses only.
  return randToken().replace(/(.{8})(.{4})(.{4})(.{4})(.{12})/, '$1-$2-$3-$4-$5')
}
