/*
 * Opens the request page, with pictographs drawn from the start.
 */
import '../styles/customer.css'
import { openRequest } from '../customer/request/page'
import { keepPictographsDrawn } from '../shell/emoji-icons'

keepPictographsDrawn()
openRequest()
import('../shell/i18n')
