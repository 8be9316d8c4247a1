import { supa } from '../core/client'
import { writeFor } from '../core/format'
import { lacksColumn } from '../core/missing-column'
import { personOnDevice } from '../core/person'

declare global {
  interface Window {
    /** Who really acts while somebody acts for a business. Set by the consoles at their start. */
    __auditActor?: string | null
    __auditActorName?: string | null
    __auditRole?: string | null
    /** The business whose records the console shows; none on the operator's console. */
    __shareOwner?: string | null
    __shareUser?: string | null
  }
}

/** Who is at work, for records that name them. */
export function actingPerson(): string | null {
  return window.__auditActor || (personOnDevice()?.id ?? null)
}

/** What a line is about. Amounts and days in it are stored in English, so it comes as a function where it has any. */
type Label = string | null | (() => string)

/**
 * Leaves a line in the audit trail. It never holds up or stops what it records. `business`: whose record it was, where a console shows
 * those of many and the record is gone. Of others the database knows.
 */
export async function logAdmin(
  action: string,
  targetType?: string | null,
  targetId?: string | number | null,
  label?: Label,
  detail?: unknown,
  business?: string | null,
): Promise<void> {
  const base = {
    actor: window.__auditActor || null,
    actor_name: window.__auditActorName || null,
    action,
    target_type: targetType || null,
    target_id: targetId == null || targetId === '' ? null : String(targetId),
    target_label: (typeof label === 'function' ? writeFor('en', label) : label) || null,
    detail: detail ?? null,
  }
  const rich = {
    ...base,
    actor_role: window.__auditRole || null,
    module: base.target_type,
    owner: business || window.__shareOwner || window.__auditActor || null,
  }
  try {
    const { error } = await supa.from('admin_audit').insert(rich)
    if (lacksColumn(error)) await supa.from('admin_audit').insert(base)
  } catch {
    // Nobody waits for this line.
  }
}

/** The same with the kind of record first, for the timeline of a record. */
export function logAudit(
  module: string,
  action: string,
  recordId?: string | number | null,
  label?: Label,
  detail?: unknown,
  business?: string | null,
): Promise<void> {
  return logAdmin(action, module, recordId, label, detail, business)
}
