/*
 * Opens an estimate for a customer, then offers the languages.
 */
import '../styles/customer.css'
import { openEstimate } from '../customer/estimate/page'
import { offerLanguages } from '../customer/languages'

openEstimate()
offerLanguages()
