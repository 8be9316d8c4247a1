import { upcomingVisits } from '../../business/visits/dates'
import { supa } from '../../core/client'
import { type Plan, readPlans } from './plans'

/** Days ahead of which the crew has a visit among its tasks, and how many of a plan. */
const AHEAD = 7
const MOST = 2

/** Puts the next visits on the task lists of those who go. Answers how many are new. */
export async function giveVisitTasks(business: string): Promise<number> {
  if (!business) return 0
  try {
    const tasks = (await readPlans(business)).filter(({ worker }) => worker).flatMap(tasksOf)
    if (tasks.length === 0) return 0
    const { data } = await supa.rpc('add_visit_tasks', { p_business: business, p_tasks: tasks })
    return data ?? 0
  } catch {
    // The next run gives them.
    return 0
  }
}

function tasksOf(plan: Plan) {
  const { worker, title, customer_name, address } = plan
  return upcomingVisits(plan, AHEAD)
    .slice(0, MOST)
    .map((due_date) => ({
      worker,
      due_date,
      title: [title || 'Service visit', customer_name].filter(Boolean).join(' — '),
      description: address || customer_name || null,
    }))
}
