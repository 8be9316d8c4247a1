import { platformForm } from './form'

/** How the platform itself is paid. */
export function startPayments(): void {
  platformForm({ name: 'pay' })
}
