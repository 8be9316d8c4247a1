import { supa } from '../core/client'
import { chosenLanguage } from '../core/language'
import { keep, recall } from '../core/memory'

const TOLD = 'wf_reads_in'

/** What a business writes to its people comes in the language that they choose for their pages. */
export function followLanguage(person: string): void {
  const tell = async () => {
    const p_language = chosenLanguage()
    const told = `${person} ${p_language}`
    if (!p_language || recall(TOLD) === told) return
    const { error } = await supa.rpc('read_in', { p_language })
    if (!error) keep(TOLD, told)
  }
  void tell()
  window.addEventListener('wrenfold:langchange', tell)
}
