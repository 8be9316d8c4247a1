import type { Project } from '../project'

/** The fields of a project that the office keeps while it is open, as they were typed. */
export interface Entered {
  phase: string
  progress: string
  contract_value: string
  customer_name: string
  warranty_start: string
  warranty_months: string
  status: string
  target_completion_date: string
  notes: string
}

type Update = Pick<Project, keyof Entered>
type Filled = Update & Pick<Project, 'closed'>

const USUAL_WARRANTY = 12

/** How the fields of a project stand in the form. */
export function shownOf(project: Filled): Entered {
  return {
    phase: String(project.phase || 1),
    progress: String(project.progress ?? 0),
    contract_value: String(project.contract_value ?? ''),
    customer_name: project.customer_name ?? '',
    warranty_start: project.warranty_start ?? '',
    warranty_months: String(project.warranty_months ?? USUAL_WARRANTY),
    status: project.closed ? 'Completed' : project.status || 'Active',
    target_completion_date: project.target_completion_date ?? '',
    notes: project.notes ?? '',
  }
}

/** What the entered texts mean. */
function projUpd(entered: Entered, filled: Filled): Update {
  return {
    phase: Math.trunc(Number(entered.phase)) || 1,
    progress: Math.min(100, Math.max(0, Math.trunc(Number(entered.progress)) || 0)),
    // A price that nobody has named isn't 0.
    contract_value: entered.contract_value ? Number(entered.contract_value) || 0 : filled.contract_value && 0,
    customer_name: entered.customer_name.trim() || null,
    warranty_start: entered.warranty_start || null,
    warranty_months: Math.trunc(Number(entered.warranty_months)) || null,
    status: entered.status,
    target_completion_date: entered.target_completion_date || null,
    notes: entered.notes.trim() || null,
  }
}

/**
 * The fields that are to be stored: the others may have been changed elsewhere since the form was filled. A finished project is open
 * again once it is called something else.
 */
export function changesTo(filled: Filled, entered: Entered): Partial<Filled> {
  const isReopened = filled.closed && entered.status !== 'Completed'
  const update: Partial<Filled> = { ...projUpd(entered, filled), ...(isReopened && { closed: false }) }
  const changed = Object.entries(update).filter(([field, value]) => filled[field as keyof Update] !== value)
  return Object.fromEntries(changed)
}
