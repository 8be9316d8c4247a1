import { supa } from '../../../core/client'
import { draw, html } from '../../../core/html'
import { $ } from '../../../core/page'
import { openStored } from '../../../core/stored-file'

/** An invoice holds so many. */
export const MOST_FILES = 3
const MOST_BYTES = 10 * 1024 * 1024

export interface Attachment {
  name: string
  path: string
}

/** The files that the invoice in the form has, without those that were taken off it. */
let kept: Attachment[] = []
export const keptFiles = () => kept

export function showFiles(files: Attachment[]): void {
  kept = files
  const rows = files.map(
    ({
      name,
      path,
    }) => html`<li data-path="${path}"><button type="button" class="mini" data-do="open"><i data-ic=doc></i><span data-no-tr>${name}</span></button>
      <button type="button" class="mini" data-do="drop" title="Remove file" aria-label="Remove ${name}"><i data-ic=close></i></button></li>`,
  )
  draw($('ib-attached'), html`${rows}`)
}

export function answerFiles(): void {
  $('ib-attached')!.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest<HTMLElement>('[data-do]')
    const path = button?.closest('li')?.dataset.path
    if (!path) return
    if (button?.dataset.do === 'open') openStored('documents', path)
    else showFiles(kept.filter((file) => file.path !== path))
  })
}

/** Those that were stored when the invoice was not: the next try attaches the same. */
const attached = new WeakMap<File, Attachment>()

/** Stores the chosen files that there is room for. It throws when one is too large, and names those that could not be stored. */
export async function storeFiles(
  business: string,
  chosen: File[],
): Promise<{ stored: Attachment[]; failed: string[]; beyond: string[] }> {
  const room = Math.max(0, MOST_FILES - kept.length)
  const files = chosen.slice(0, room)
  const tooLarge = files.find(({ size }) => size > MOST_BYTES)
  if (tooLarge) throw new Error(`${tooLarge.name} is over 10MB.`)
  const now = Date.now()
  const store = async (file: File, place: number) => {
    const { name } = file
    const path = `${business}/inv_${now}_${place}_${name.replace(/[^\w.-]/g, '_')}`
    if (attached.has(file)) return
    const { error } = await supa.storage.from('documents').upload(path, file)
    if (!error) attached.set(file, { name, path })
  }
  await Promise.all(files.map(store))
  return {
    stored: files.flatMap((file) => attached.get(file) ?? []),
    failed: files.filter((file) => !attached.has(file)).map(({ name }) => name),
    beyond: chosen.slice(room).map(({ name }) => name),
  }
}
