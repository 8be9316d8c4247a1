import { suggestWherever } from '../suggestions'
import { ADDRESS_FIELDS, fillAddress } from './fields'
import { addrReady, type Suggestion, suggest } from './service'

const FEWEST_LETTERS = 3

/** Without a key of the service the fields stay plain text. */
export function offerAddresses(): void {
  if (!addrReady()) return
  suggestWherever<Suggestion>(ADDRESS_FIELDS, {
    label: 'Addresses',
    pause: 280,
    find: async (text) => (text.length < FEWEST_LETTERS ? null : suggest(text)),
    option: ({ formatted }) => formatted,
    choose: (address, field) => fillAddress(field, address),
  })
}
