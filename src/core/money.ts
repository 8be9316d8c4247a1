/**
 * Cents, half away from zero. Writing the product out with four decimals first brings 0.25 × 8.54,
 * which the machine holds a hair below 2.135, back to the tie it is on paper.
 */
export function money2(value: unknown): number {
  const amount = Number(value) || 0
  const cents = Math.round(Number((Math.abs(amount) * 100).toFixed(4)))
  return amount < 0 && cents > 0 ? -cents / 100 : cents / 100
}

/** Halves go up, also below zero, on the number as the machine holds it. Documents round this way. */
export function cents(amount: number): number {
  return Math.round(amount * 100) / 100
}

/**
 * A number as people write it, alone or beside its currency or unit: "$1,250.00", "1.250,00", "1 250,50 $" or "12,5 h".
 * A comma before three last digits begins thousands, as in "1,250", unless that is more than there can be: a tax of
 * "9,975" % is below ten. Nothing for what can't be read.
 */
export function amountIn(text: string, most = Infinity, language = ''): number | null {
  const digits = digitsIn(text, most, language)
  return digits === null ? null : Number(digits)
}

const WRITTEN =
  /^([-−]?)\s*(?:[^\p{N}\s.,()−-]{1,4}(?:\.\s)?)?\s*([-−]?)\s*(\d[\d.,'’\s]*|[.,]\d+)?([¼½¾]\s*)?(?:[^\p{N}\s.,()−-](?:[²³]|[^\p{N},()−-])*)?$/u
const FRACTIONS: Record<string, number> = { '¼': 0.25, '½': 0.5, '¾': 0.75 }

/**
 * The same as the machine writes it: "1250.50". What somebody has just typed is read by the rules of their language, where it has
 * others: a German writes "1.250" for a thousand, and "2,375" is more than two there and in French.
 */
export function digitsIn(text: string, most = Infinity, language = ''): string | null {
  const [, before, between, written = '', fraction] = WRITTEN.exec(text.trim()) ?? []
  const digits = written ? plain(spelled(written.trim(), language), most) : fraction ? '0' : null
  if (digits === null || (fraction && digits.includes('.'))) return null
  return `${before || between ? '-' : ''}${fraction ? Number(digits) + FRACTIONS[fraction.trim()]! : digits}`
}

/** Where a comma begins the decimals and nothing else. */
const COMMA = /^(de|fr|ru)\b/
const THOUSANDS = /^[1-9]\d{0,2}(\.\d{3})+$/

/** A number that could mean two things, written so that it means the one that it does in a language. */
function spelled(written: string, language: string): string {
  if (language.startsWith('de') && THOUSANDS.test(written)) return written.replaceAll('.', '')
  return COMMA.test(language) && /^\d+,\d+$/.test(written) ? written.replace(',', '.') : written
}

function plain(written: string, most: number): string | null {
  const digits = written.replace(/^\d{1,3}(?:[\s'’]\d{3})+(?=[.,]|$)/, (thousands) => thousands.replace(/\D/g, ''))
  const beginsThousands =
    digits === written && /^[1-9]\d{0,2},\d{3}$/.test(digits) && Number(digits.replace(',', '')) <= most
  if (/^\d*[.,]?\d*$/.test(digits) && !beginsThousands) return digits.replace(',', '.')
  if (/^\d{1,3}(?:,\d{2,3})*,\d{3}(?:\.\d*)?$/.test(digits)) return digits.replaceAll(',', '')
  if (/^\d{1,3}(?:\.\d{3})+(?:,\d*)?$/.test(digits)) return digits.replaceAll('.', '').replace(',', '.')
  return null
}

/** Asks what a payment comes to that was typed with three decimals: "1,190" is above a thousand to some, and little more than one to others. */
export function doubtIn(payment: string): string | undefined {
  if (!/\.\d{3}$/.test(payment)) return
  const [most, least] = [Number(payment.replace('.', '')), money2(payment)]
  return `Enter ${most.toFixed(2)} or ${least.toFixed(2)} in place of ${payment}.`
}
