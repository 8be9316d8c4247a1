/*
 * Opens the quote form, with pictographs drawn from the start.
 */
import '../styles/customer.css'
import { openQuoteForm } from '../customer/quote/page'
import { keepPictographsDrawn } from '../shell/emoji-icons'

keepPictographsDrawn()
openQuoteForm()
import('../shell/i18n')
