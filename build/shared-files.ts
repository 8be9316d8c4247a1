import { resolve } from 'node:path'
import type { Rolldown } from 'vite'

type Rule = (needs: (page: string) => boolean, module: string) => boolean

/**
 * Puts the modules that several pages share into one file for each rule, the first that holds. On a phone every further
 * file costs more than the bytes in it; without the rules there are thirty for a console.
 */
export function sharedFiles(pages: string, rules: Record<string, Rule>): Rolldown.CodeSplittingGroup[] {
  return Object.entries(rules).map(([name, rule]) => {
    const known = new Map<string, Set<string>>()
    return {
      debugName: name,
      minShareCount: 2,
      name(module, context) {
        const needs = (page: string) => {
          const modules = known.get(page) ?? modulesOf(resolve(pages, `${page}.ts`), context)
          known.set(page, modules)
          return modules.has(module)
        }
        return rule(needs, module) ? name : null
      },
    }
  })
}

/** What a page loads before it starts. What it imports later isn't among it. */
function modulesOf(entry: string, context: Rolldown.ChunkingContext): Set<string> {
  const found = new Set([entry])
  for (const module of found) for (const id of context.getModuleInfo(module)?.importedIds ?? []) found.add(id)
  return found
}
