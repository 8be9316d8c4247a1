/** Terms that the business has set up itself. */
export const OWN_TERMS = [
  { label: 'Two weeks', days: 14 },
  { label: 'Net 30 EOM', days: 45 },
  { label: 'Before we begin', days: 0 },
  { label: 'After the season', days: 180 },
]

/** The day by which terms ask for the money of an invoice. Pages and database are held to the same table. */
export const DUE_DATES: [terms: string, issued: string, due: string | null][] = [
  ['Due on receipt', '2026-03-02', '2026-03-02'],
  ['Net 30', '2026-03-02', '2026-04-01'],
  ['NET30', '2026-01-31', '2026-03-02'],
  ['net 15', '2027-12-20', '2028-01-04'],
  ['2% 10 days, net 30', '2026-03-02', '2026-04-01'],
  ['Payable within 14 days', '2028-02-20', '2028-03-05'],
  ['Half now, the rest when done', '2026-03-02', null],
  ['Net 1000', '2026-03-02', null],
  ['two weeks ', '2026-03-02', '2026-03-16'],
  ['Net 30 EOM', '2026-03-02', '2026-04-16'],
  ['before we begin', '2026-03-02', '2026-03-02'],
  ['After the season', '2026-10-01', '2027-03-30'],
  ['', '2026-03-02', null],
]
