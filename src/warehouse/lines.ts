import { draw, type Markup } from '../core/html'
import { amountIn } from '../core/money'
import { entered } from '../core/number-fields'

/** What is in the fields of a line, by their names, and the `data-` of its row. */
export type Typed = Record<string, string>

export interface Lines<Line> {
  /** Shows these lines, or an empty one to begin with. */
  fill(lines?: Line[]): void
  add(line?: Line): HTMLElement
  rows(): HTMLElement[]
}

/** The lines of a form, each a row that can be taken out again. `changed` runs whenever their figures may be others. */
export function formLines<Line>(
  body: HTMLElement,
  row: (line?: Line) => Markup,
  changed: () => void = () => {},
): Lines<Line> {
  const self: Lines<Line> = {
    fill(lines = []) {
      body.replaceChildren()
      for (const line of lines.length ? lines : [undefined]) self.add(line)
    },
    add(line) {
      const made = document.createElement('template')
      draw(made, row(line))
      const added = made.content.firstElementChild as HTMLElement
      body.append(added)
      changed()
      return added
    },
    rows: () => [...body.children] as HTMLElement[],
  }
  body.addEventListener('click', ({ target }) => {
    const taken = (target as Element).closest('[data-remove]')?.closest('tr')
    if (!taken) return
    const next = taken.nextElementSibling ?? taken.previousElementSibling
    taken.remove()
    if (!body.childElementCount) self.add()
    ;(next ?? body).querySelector<HTMLElement>('input:not([type=checkbox])')?.focus()
    changed()
  })
  body.addEventListener('input', changed)
  return self
}

export function typedIn(row: HTMLElement): Typed {
  const fields = row.querySelectorAll<HTMLInputElement>('[name]')
  return {
    ...row.dataset,
    ...Object.fromEntries([...fields].map((field) => [field.name, entered(field).trim()])),
  } as Typed
}

/** A number box that is empty or zero says nothing. */
export function numberIn(text: string | undefined): number | null {
  return amountIn(text ?? '') || null
}
