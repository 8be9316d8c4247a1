const STATES: Record<string, [style: string, text: string]> = {
  active: ['paid', 'Active'],
  past_due: ['unpaid', 'Past due'],
  canceled: ['overdue', 'Canceled'],
  cancelled: ['overdue', 'Canceled'],
  trial: ['sent', 'Trial'],
  trialing: ['sent', 'Trial'],
}

/** How the subscription of a referred business stands, and how its pill looks. */
export function stateOf(status: string | null): [style: string, text: string] {
  return STATES[status?.toLowerCase() ?? ''] ?? ['draft', status || '—']
}
