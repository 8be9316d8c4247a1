/** Whose records a picker offers. On the operator's forms the business changes. */
export type Owner = string | null | undefined | (() => string | null | undefined)

export function businessOf(owner: Owner): string {
  return (typeof owner === 'function' ? owner() : owner) || ''
}
