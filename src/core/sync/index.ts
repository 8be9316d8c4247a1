import { publish } from '../namespace'
import { insertResilient } from '../tolerant-write'
import { updateSyncBadge } from './badges'
import { isRefusal } from './queue'
import { cachedFetch, mergeQueuedAcks } from './reads'
import { flushSync, isOffline, wireOfflineSync } from './replay'
import { ZBQ } from './store'
import { qCall, qChange, qUpsert, qUpsertAll } from './write'

/** Work without signal: writes that wait on the device and the last good copy of what was read. */
const sync = {
  qUpsert,
  qUpsertAll,
  qChange,
  qCall,
  flushSync,
  updateSyncBadge,
  wireOfflineSync,
  _isOffline: isOffline,
  _isRefusal: isRefusal,
  cachedFetch,
  mergeQueuedAcks,
  _insertResilient: insertResilient,
  ZBQ,
}

type Sync = typeof sync

declare module '../namespace' {
  interface Namespace extends Sync {}
}

publish(sync)
