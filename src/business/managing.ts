import { html, type Markup } from '../core/html'
import { WF } from '../core/namespace'

/** Settings, people and what a business agrees to are for its owner and those who manage it. The others only look. */
export const managesBusiness = () => ['owner', 'admin'].includes(WF.perm?.tier ?? 'owner')

/** Whoever approves time, hires and sets the rules of pay. The others see hours and people, and add shifts. */
export const approvesTime = () => WF.perm?.canPayroll !== false

/** Fields that the others only read. */
export const managedFields = (content: Markup): Markup =>
  html`<fieldset${!managesBusiness() && html` disabled`}>${content}</fieldset>`
