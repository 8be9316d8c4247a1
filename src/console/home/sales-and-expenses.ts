/*
 * Turns rows of sales and expenses into totals over all rows, twelve monthly pairs and sums by
 * category. The months come first, as a fixed list, and each looks up its sum, so a month without
 * rows still appears, with 0.
 */
import { byMonth, monthsUpTo } from './months'

export interface Sale {
  amount: number
  amount_paid: number
  issued_on: string | null
}

export interface Expense {
  amount: number
  spent_on: string | null
  category: string | null
}

const MONTH = new Intl.DateTimeFormat('en-US', { month: 'short' })

/** Totals of all time, the last twelve months one by one, and what the money went for. */
export function salesAndExpenses(sales: Sale[], expenses: Expense[], now = new Date()) {
  const months = monthsUpTo(now, 12)
  const sold = byMonth(sales, ({ issued_on }) => issued_on)
  const spent = byMonth(expenses, ({ spent_on }) => spent_on)
  return {
    sales: total(sales.map(({ amount }) => amount)),
    receipts: total(sales.map(({ amount_paid }) => amount_paid)),
    expenses: total(expenses.map(({ amount }) => amount)),
    months: months.map((month) => ({
      label: `${MONTH.format(new Date(`${month}-01T00:00`))} ${month.slice(2, 4)}`,
      sales: sold.get(month) ?? 0,
      expenses: spent.get(month) ?? 0,
    })),
    categories: byCategory(expenses),
  }
}

function byCategory(expenses: Expense[]): { name: string; amount: number }[] {
  const sums = new Map<string, number>()
  for (const { category, amount } of expenses) {
    // Null, empty and blank categories share one group, and outer spaces don't split a name:
    // 'Fuel' with 5 and ' Fuel ' with 1 make one entry of 6.
    const name = category?.trim() || 'Uncategorized'
    sums.set(name, (sums.get(name) ?? 0) + (Number(amount) || 0))
  }
  return [...sums].map(([name, amount]) => ({ name, amount })).sort((one, other) => other.amount - one.amount)
}

/**
 * What isn't a number counts as 0, so that one such row can't turn the whole sum into NaN.
 */
function total(amounts: number[]): number {
  return amounts.reduce((sum, amount) => sum + (Number(amount) || 0), 0)
}
