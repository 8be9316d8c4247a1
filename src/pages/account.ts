/*
 * Starts the customer's account page: pictographs first, then the account, then the languages.
 */
import '../styles/customer.css'
import { openAccount } from '../customer/account/page'
import { offerLanguages } from '../customer/languages'
import { keepPictographsDrawn } from '../shell/emoji-icons'

keepPictographsDrawn()
openAccount()
offerLanguages()
