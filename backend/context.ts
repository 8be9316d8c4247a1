import type { Caller, Database } from './database'
import type { Settings } from './settings'

/** What every service of the backend works with. */
export interface Context {
  settings: Settings
  database: Database
  /** Where the pages are reached: the start of links in mails. Each request has the one that it came by. */
  origin: string
  /** Signs and checks the access tokens; 32 random bytes kept in the data folder. */
  secret: Uint8Array
  /** The keys that clients send as `apikey`: one for the pages, one for the backend's own work. */
  keys: { anon: string; service: string }
  /** Folder of the stored files. */
  files: string
}

/** The place that a request comes from. */
export interface Place {
  /** The network address, for limits. */
  address: string
  /** Whether everybody may come from this address: a proxy that says for whom it asks would have named another. */
  isCrowd: boolean
}

/** Who sent a request. */
export interface Sender extends Place {
  /** Whether the outbox and the stand-ins that ask for no password open: to whoever runs the server. */
  standIns: boolean
}

/**
 * One service behind the HTTP server. `path` is what follows the service's own prefix, beginning with "/".
 * The caller has been read from the request's token before: a forged or expired one never gets here.
 */
export type Service = (
  request: Request,
  call: { path: string; url: URL; caller: Caller; sender: Sender; context: Context },
) => Promise<Response>
