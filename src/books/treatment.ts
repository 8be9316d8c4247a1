/** How a sale is taxed, by what the forms offer. */
export const TREATMENTS = {
  both: 'Taxable — GST + PST',
  gst: 'GST only',
  pst: 'PST only',
  exempt: 'Tax exempt',
}

export function treatmentOf(gst: boolean, pst: boolean): keyof typeof TREATMENTS {
  if (gst) return pst ? 'both' : 'gst'
  return pst ? 'pst' : 'exempt'
}

export function taxesOf(treatment: string): { gst: boolean; pst: boolean } {
  return { gst: ['both', 'gst'].includes(treatment), pst: ['both', 'pst'].includes(treatment) }
}
