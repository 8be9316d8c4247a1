/**
 * What the modules of a page offer each other. Each module declares its own members:
 *
 *   declare module '../core/namespace' {
 *     interface Namespace { clientInvoices?: typeof clientInvoices }
 *   }
 *   publish({ clientInvoices })
 *
 * Members of core/ and business/ are always there; those of every other area are optional, because a page may not load them.
 */
// biome-ignore lint/suspicious/noEmptyInterface: the modules fill it
export interface Namespace {}

/** The entry points of the pages, one a console: `initDashboard`, `initWorker` … */
// biome-ignore lint/suspicious/noEmptyInterface: the consoles fill it
export interface Portal {}

declare global {
  interface Window {
    WF: Namespace
    WrenfoldPortal: Portal
  }
}

/** The one map of the page. It is extended, never replaced, so whoever holds it sees later members too. */
export const WF: Namespace = (window.WF ??= {} as Namespace)
export const portal: Portal = (window.WrenfoldPortal ??= {} as Portal)

export function publish(members: Partial<Namespace>): void {
  Object.assign(WF, members)
}
