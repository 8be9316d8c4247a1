/*
 * Starts the partner pages with `team` as the page and `oauth` on.
 */
import '../styles/partners.css'
import { initAffiliatePage } from '../partners'

initAffiliatePage({ page: 'team', oauth: true })
