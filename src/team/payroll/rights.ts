/** Others only look at payroll; the backend refuses what they try all the same. */
export function mayPay(): boolean {
  return window.__canApprovePayroll !== false
}
