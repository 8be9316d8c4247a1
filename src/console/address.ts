/** Where the console opens for a business; for the person's own one without a name. */
export function addressOf(business?: string): string {
  return business ? `dashboard.html?as=${encodeURIComponent(business)}` : 'dashboard.html'
}
