/*
 * Importing it adds the office's phrase files; a page already translated loads again.
 */
import { addPhrases } from './own'
import { ofOffice } from './phrase-files'

addPhrases(ofOffice)
