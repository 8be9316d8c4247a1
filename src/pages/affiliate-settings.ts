/*
 * Starts the partner pages for the settings, which go by the name `account`.
 */
import '../styles/partners.css'
import { initAffiliatePage } from '../partners'

initAffiliatePage({ page: 'account', oauth: true })
