import { fmtHrs } from '../../business/hours'

interface Standing {
  active?: boolean | null
  employment_status?: string | null
}

/** Where somebody stands with the business, and the pill that says so. */
export function wstatus({ active, employment_status: status }: Standing): [label: string, pill: string] {
  if (active !== true) return ['archived', 'overdue']
  if (status === 'On Leave') return ['on leave', 'unpaid']
  if (status === 'Terminated') return ['terminated', 'overdue']
  return ['active', 'paid']
}

/** This week's hours against what the person can give. */
export function weekLoad(hours = 0, capacity?: number | string | null): { text: string; over: boolean } {
  const most = Number(capacity) || 40
  const week = Math.round(hours * 100) / 100
  const over = week > most + 0.005
  return { text: `${fmtHrs(week)} / ${most}h this wk${over ? ' ⚠ OT' : ''}`, over }
}
