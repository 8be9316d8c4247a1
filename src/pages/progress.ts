/*
 * Opens a customer's view of progress, between drawing pictographs and offering languages.
 */
import '../styles/customer.css'
import { offerLanguages } from '../customer/languages'
import { openProgress } from '../customer/progress/page'
import { keepPictographsDrawn } from '../shell/emoji-icons'

keepPictographsDrawn()
openProgress()
offerLanguages()
