import { WF } from '../core/namespace'

/** Settings, people and what a business agrees to are for its owner and those who manage it. The others only look. */
export const managesBusiness = () => ['owner', 'admin'].includes(WF.perm?.tier ?? 'owner')
