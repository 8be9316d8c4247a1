/*
 * Starts the partner pages with `earnings` as the page and `oauth` on.
 */
import '../styles/partners.css'
import { initAffiliatePage } from '../partners'

initAffiliatePage({ page: 'earnings', oauth: true })
