/*
 * Binds the shared form messages to the estimate form's `eb` elements.
 */
import { voiceOf } from '../../form/messages'

export const { say, showFault, clearFault } = voiceOf('eb', '.eb-add-line')
