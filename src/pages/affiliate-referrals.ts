/*
 * Starts the partner pages with `referrals` as the page and `oauth` on.
 */
import '../styles/partners.css'
import { initAffiliatePage } from '../partners'

initAffiliatePage({ page: 'referrals', oauth: true })
