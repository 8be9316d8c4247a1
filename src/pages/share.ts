/*
 * Opens a shared document for a customer, then offers the languages.
 */
import '../styles/customer.css'
import { offerLanguages } from '../customer/languages'
import { openSharedDocument } from '../customer/share/page'

openSharedDocument()
offerLanguages()
