import '../styles/customer.css'
import '../shell/emoji-icons'
import { openQuoteForm } from '../customer/quote/page'

openQuoteForm()
