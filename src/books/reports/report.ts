import { fmtHrs } from '../../business/hours'
import { taxLabels } from '../../business/locale/tax-labels'
import type { Place } from '../../business/tax-name'
import { money2 } from '../../core/money'

export interface Sum {
  name: string
  amount: number
}

export interface JobCost {
  name: string
  invoiced: number
  labour: number
  materials: number
  hours: number
  budget: number
  hours_by_code: Record<string, number>
  budget_by_code: Record<string, number>
}

/** What the database answers, to the cent: the screen, the print and the file show the same. */
export interface Figures {
  income: number
  gst_collected: number
  /** The second tax, where there is one. */
  pst_collected: number
  expenses: number
  gst_paid: number
  categories: Sum[]
  vendors: (Sum & { count: number })[]
  customers: Sum[]
  /** Not due yet, then up to 15, 30 and 45 days late, and later. */
  aged: number[]
  jobs: JobCost[]
  /** What the stock on hand is worth. */
  stock: number
}

/** The figures of a period; an empty day leaves it open. */
export interface Report extends Figures {
  from: string
  to: string
}

export const BUCKETS = ['Current', '1–15 days', '16–30 days', '31–45 days', 'Over 45 days']

export const netProfit = ({ income, expenses }: Figures) => money2(income - expenses)
export const totalDue = ({ aged }: Figures) => money2(aged.reduce((sum, bucket) => sum + bucket, 0))
export const marginOf = ({ invoiced, labour, materials }: JobCost) => money2(invoiced - labour - materials)

/** What a business owes of the first tax, and what it gets back of that: nothing where it is a cost. */
export function taxOwed({ gst_collected, gst_paid }: Figures, { country }: Place) {
  const back = taxLabels(country).isCost ? null : gst_paid
  return { back, net: money2(gst_collected - (back ?? 0)) }
}

export interface HoursLine {
  text: string
  /** How near the hours are to their budget. */
  state?: 'near' | 'over'
}

/** The hours of a job against its budget, and those of each cost code: first the budgeted ones. */
export function hoursLines({ hours, budget, hours_by_code, budget_by_code }: JobCost): HoursLine[] {
  const codes = new Set([...Object.keys(budget_by_code ?? {}), ...Object.keys(hours_by_code)])
  return [
    jobLine(hours, budget),
    ...[...codes].map((code) => codeLine(code, hours_by_code[code], budget_by_code?.[code])),
  ].filter((line) => line !== null)
}

function jobLine(hours: number, budget: number): HoursLine | null {
  if (!(budget > 0)) return hours > 0 ? { text: `⏱️ ${fmtHrs(hours)} h logged` } : null
  const { share, state } = useOf(hours, budget)
  const text = `${fmtHrs(hours)} / ${fmtHrs(budget)} h (${share}%)`
  if (state === 'over') return { text: `🔴 ${text} — OVER budget`, state }
  return state === 'near' ? { text: `⚠️ ${text} — nearing budget`, state } : { text: `⏱️ ${text}` }
}

function codeLine(code: string, hours = 0, budgeted: unknown = 0): HoursLine | null {
  const budget = Number(budgeted) || 0
  if (!(budget > 0)) return hours > 0 ? { text: `${code}: ${fmtHrs(hours)} h` } : null
  const { share, state } = useOf(hours, budget)
  const sign = state && (state === 'over' ? ' 🔴' : ' ⚠️')
  return { text: `${code}: ${fmtHrs(hours)}/${fmtHrs(budget)} h (${share}%)${sign ?? ''}`, state }
}

function useOf(hours: number, budget: number): { share: number; state?: HoursLine['state'] } {
  const share = Math.round((hours / budget) * 100)
  return { share, state: share >= 100 ? 'over' : share >= 80 ? 'near' : undefined }
}
