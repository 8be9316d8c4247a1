/** A text that is found anywhere in one of these columns, ignoring case. "%" and "," also find a blank in their place. */
export function anywhereIn(columns: string[], text: string): string {
  const pattern = text.replace(/[\\_]/g, '\\$&').replace(/[%,*]/g, '_')
  const quoted = `"%${pattern.replace(/["\\]/g, '\\$&')}%"`
  return columns.map((column) => `${column}.ilike.${quoted}`).join()
}

/** Whose records a picker offers. On the operator's forms the business changes. */
export type Owner = string | null | undefined | (() => string | null | undefined)

export function businessOf(owner: Owner): string {
  return (typeof owner === 'function' ? owner() : owner) || ''
}
