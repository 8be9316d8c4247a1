import { toast } from '../../core/toast'

/** Others only look at payroll; the backend refuses what they try all the same. */
export function mayPay(): boolean {
  return window.__canApprovePayroll !== false
}

/** The same for somebody who is about to change something, and is told why that can't be. */
export function mayChangePay(): boolean {
  if (!mayPay()) toast('Only the firm owner or a manager can process payroll.')
  return mayPay()
}
