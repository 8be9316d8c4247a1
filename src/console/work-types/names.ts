/** A kind of work: a service within a trade. */
export interface KindOfWork {
  id: string
  trade_key: string
  /** "other" is everything else in its trade. */
  key: string
  trade_en: string
  trade_fr: string | null
  label_en: string
  label_fr: string | null
  /** Added by the business itself. */
  own: boolean
}

export interface Choice {
  value: string
  label: string
}

/** Where a record names its kind of work: "Plumbing — Leak repair", or the trade alone. */
export function lineOf(kinds: KindOfWork[], french: boolean, trade?: string | null, service?: string | null): string {
  const kind = kinds.find(({ id }) => id === service)
  if (kind) return tradeOf(kind, french) + (kind.key === 'other' ? '' : ` — ${labelOf(kind, french)}`)
  const sibling = trade && kinds.find(({ trade_key }) => trade_key === trade)
  return sibling ? tradeOf(sibling, french) : trade || ''
}

/** What a picker offers. A suggestion comes first. */
export function choicesOf(kinds: KindOfWork[], french: boolean, suggested?: string | null): Choice[] {
  const isSuggested = ({ id }: KindOfWork) => id === suggested
  const inOrder = [...kinds.filter(isSuggested), ...kinds.filter((kind) => !isSuggested(kind))]
  return [
    { value: '', label: '— Not set —' },
    ...inOrder.map((kind) => ({
      value: kind.id,
      label: `${tradeOf(kind, french)} › ${labelOf(kind, french)}${kind.own ? ' ★' : ''}${isSuggested(kind) ? '  (suggested)' : ''}`,
    })),
  ]
}

const tradeOf = ({ trade_en, trade_fr }: KindOfWork, french: boolean) => (french && trade_fr) || trade_en
const labelOf = ({ label_en, label_fr }: KindOfWork, french: boolean) => (french && label_fr) || label_en
