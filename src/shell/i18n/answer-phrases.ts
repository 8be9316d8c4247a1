/*
 * Importing this is enough: the phrases are added as it loads.
 */
import { addPhrases } from './own'
import { answers } from './phrase-files'

addPhrases(answers)
