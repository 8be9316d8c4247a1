import { promisify } from 'node:util'
import { brotliCompress, constants, gzip } from 'node:zlib'

export type Packing = 'br' | 'gzip'

const brotli = promisify(brotliCompress)
const zip = promisify(gzip)

/** Less than this fits into the first packets anyway. */
const SMALL = 1000

export function packable(type: string | null, size: number): boolean {
  return size > SMALL && /^(text\/|application\/.*(json|javascript)|image\/svg)/.test(type ?? '')
}

/** The best packing that a client takes. Browsers take Brotli over a secure line and from their own machine only. */
export function packingFor(accepted: string | null): Packing | null {
  const offered = (accepted ?? '').split(',').map((one) => one.trim())
  const taken = offered.filter((one) => !/;\s*q=0(\.0*)?$/.test(one)).map((one) => one.split(';')[0])
  return (['br', 'gzip'] as const).find((packing) => taken.includes(packing)) ?? null
}

/** `thorough` for what is kept and sent again, `quick` for what is made for one request. */
export function pack(content: Uint8Array, packing: Packing, effort: 'thorough' | 'quick'): Promise<Buffer> {
  const level = effort === 'thorough' ? 9 : 1
  if (packing === 'gzip') return zip(content, { level })
  return brotli(content, { params: { [constants.BROTLI_PARAM_QUALITY]: level } })
}
