/*
 * Gives the invoice form its own functions for telling messages and faults.
 */
import { voiceOf } from '../../form/messages'

export const { say, showFault, clearFault } = voiceOf('ib', '#ib-add')
