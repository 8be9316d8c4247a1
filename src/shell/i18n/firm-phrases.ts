/*
 * Importing it adds the firms' phrase files to those that each later load reads.
 */
import { addPhrases } from './own'
import { ofFirms } from './phrase-files'

addPhrases(ofFirms)
