/*
 * Starts the verification of a partner, with the partners' styles.
 */
import '../styles/partners.css'
import { startVerification } from '../partners/verification'

startVerification()
