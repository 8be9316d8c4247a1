export type Cell = string | number | boolean | null | undefined

/** Hands a table to the browser as a file that any spreadsheet opens. */
export function downloadCSV(filename: string, rows: Cell[][], write = csvText): void {
  const address = URL.createObjectURL(new Blob([write(rows)], { type: 'text/csv;charset=utf-8' }))
  const link = document.createElement('a')
  link.href = address
  link.download = filename
  link.click()
  setTimeout(() => URL.revokeObjectURL(address), 60_000)
}

export function csvText(rows: Cell[][]): string {
  return rows.map((row) => row.map((cell) => `"${cellText(cell).replaceAll('"', '""')}"`).join(',')).join('\n')
}

/** The same for programs that take quotes and line ends strictly: quoted only where a cell needs it. */
export function plainCsvText(rows: Cell[][], lineEnd = '\r\n'): string {
  const written = (cell: string) => (/[",\n]/.test(cell) ? `"${cell.replaceAll('"', '""')}"` : cell)
  return rows.map((row) => row.map((cell) => written(cellText(cell))).join(',')).join(lineEnd)
}

/**
 * Names and notes come from outside, and a spreadsheet would run one that begins like a formula:
 * an apostrophe makes it text. Amounts and phone numbers are harmless and stay as they are.
 */
function cellText(cell: Cell): string {
  if (typeof cell !== 'string') return cell == null ? '' : String(cell)
  const formula = /^[=@\t\r]/.test(cell) || (/^[+-]/.test(cell) && /[^\d\s().,%\p{Sc}+-]/u.test(cell))
  return formula ? `'${cell}` : cell
}
