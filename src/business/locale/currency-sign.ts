import { throughout } from '../../core/whole-page'

declare global {
  interface Window {
    /** Symbol of the currency of the business that the page shows; `money` prints it. */
    __ccy?: string
  }
}

/** What stands before an amount in each currency; letters end in a blank. */
const SIGNS: Record<string, string> = {
  USD: '$',
  CAD: '$',
  AUD: '$',
  NZD: '$',
  EUR: '€',
  GBP: '£',
  CHF: 'CHF ',
  NGN: '₦',
  ZAR: 'R',
  KES: 'KSh ',
  GHS: '₵',
  EGP: 'E£',
  MAD: 'DH ',
  TZS: 'TSh ',
  UGX: 'USh ',
  XOF: 'CFA ',
  XAF: 'FCFA ',
  ETB: 'Br ',
  RWF: 'RF ',
  MXN: '$',
  BRL: 'R$ ',
  ARS: '$',
  CLP: '$',
  COP: '$',
  PEN: 'S/ ',
  UYU: '$U ',
  BOB: 'Bs ',
  PYG: '₲',
  VES: 'Bs. ',
  DOP: 'RD$ ',
  GTQ: 'Q ',
  CRC: '₡',
  JMD: 'J$ ',
  TTD: 'TT$ ',
  SEK: 'kr ',
  NOK: 'kr ',
  DKK: 'kr ',
  PLN: 'zł ',
  CZK: 'Kč ',
  HUF: 'Ft ',
  RON: 'lei ',
  BGN: 'лв ',
  ISK: 'kr ',
  TRY: '₺',
  RSD: 'дин ',
  UAH: '₴',
  RUB: '₽',
  AED: 'AED ',
  SAR: 'SR ',
  QAR: 'QR ',
  KWD: 'KD ',
  ILS: '₪',
  INR: '₹',
  PKR: 'Rs ',
  BDT: '৳',
  CNY: '¥',
  JPY: '¥',
  KRW: '₩',
  SGD: '$',
  HKD: 'HK$ ',
  MYR: 'RM ',
  IDR: 'Rp ',
  THB: '฿',
  PHP: '₱',
  VND: '₫',
}

/** A currency that isn't listed shows as an amount alone would. */
export function symbolFor(code?: string | null): string {
  return code && Object.hasOwn(SIGNS, code) ? SIGNS[code]! : '$'
}

/** From now on the page shows amounts in a currency. Markup that says "$" of itself marks it with `data-ccy`. */
export function setCurrency(code?: string | null): void {
  window.__ccy = symbolFor(code)
  throughout(() => {
    for (const sign of document.querySelectorAll('[data-ccy]')) sign.textContent = window.__ccy!.trim()
  })
}
