import { CLIENT_BASE } from '../../core/client'

/** The pages that a business's customer opens with a token, without signing in. */
export type CustomerPage = 'estimate' | 'share' | 'co' | 'progress' | 'quote' | 'request' | 'account'

export function customerLink(page: CustomerPage, token: string): string {
  return `${CLIENT_BASE}/app/${page}.html?t=${encodeURIComponent(token)}`
}

/** Estimates have a page of their own, where the customer answers them. */
export function documentLink(type: string, token: string): string {
  return customerLink(type === 'estimate' ? 'estimate' : 'share', token)
}
