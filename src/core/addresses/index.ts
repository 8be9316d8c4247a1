import { publish } from '../namespace'
import { addrReady, driveKm, driveRoute, geocodeAddr } from './service'
import { offerAddresses } from './suggestions'

const addresses = { geocodeAddr, driveRoute, driveKm, mountAddressInput, addrReady }

/** The page frame loads this after the page has started, so callers ask whether it is there. */
type Addresses = Partial<typeof addresses>

declare module '../namespace' {
  interface Namespace extends Addresses {}
}

publish(addresses)
offerAddresses()

/** Has a field served whose name doesn't say that it takes an address. */
function mountAddressInput(element?: Element | null): void {
  if (element instanceof HTMLInputElement) element.dataset.address = '1'
}
