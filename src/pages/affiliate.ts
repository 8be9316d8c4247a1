/*
 * Starts the partner pages at the overview, with `agent` instead of `oauth`.
 */
import '../styles/partners.css'
import { initAffiliatePage } from '../partners'

initAffiliatePage({ page: 'overview', agent: true })
