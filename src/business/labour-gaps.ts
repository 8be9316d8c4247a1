/** What contractors are asked about being short of hands, by the column that keeps the answer, and what they can answer. */
export const LABOUR_QUESTIONS = {
  last_gap: {
    asked: "When did you last need a worker you didn't have?",
    answers: {
      this_week: 'This week',
      this_month: 'This month',
      last_3_months: 'In the last 3 months',
      longer_ago: 'Longer ago',
      never: 'Never',
    },
  },
  gap_frequency: {
    asked: 'How often does that happen?',
    answers: {
      weekly: 'Most weeks',
      monthly: 'Most months',
      seasonal: 'Seasonally',
      rarely: 'Rarely',
      never: 'Never',
    },
  },
  gap_cost: {
    asked: 'Last time it happened, what did it cost you?',
    answers: {
      lost_job: 'Lost or turned down a job',
      delayed_job: 'Delayed a job',
      overtime: 'Paid overtime to cover',
      hired_agency: 'Used a temp agency',
      nothing: 'Nothing much',
      other: 'Something else',
    },
  },
} as const

export type LabourQuestion = keyof typeof LABOUR_QUESTIONS
