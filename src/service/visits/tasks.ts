import { supa } from '../../core/client'

/** Puts the next visits on the task lists of those who go. Answers how many are new. */
export async function giveVisitTasks(business: string): Promise<number> {
  if (!business) return 0
  try {
    const { data } = await supa.rpc('add_visit_tasks', { p_business: business })
    return data ?? 0
  } catch {
    // The next run gives them.
    return 0
  }
}
