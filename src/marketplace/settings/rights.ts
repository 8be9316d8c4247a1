import { WF } from '../../core/namespace'

/** What a business tells homeowners and agrees to is for its owner and those who manage it. */
export const keepsSettings = () => ['owner', 'admin'].includes(WF.perm?.tier ?? 'owner')
