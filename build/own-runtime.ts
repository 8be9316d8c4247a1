import type { Plugin, Rolldown } from 'vite'

/**
 * Puts the bundler's own few lines into each file that needs them. By themselves they would be one more file for every
 * page, and a phone waits longer for a file than for its bytes.
 */
export function ownRuntime(): Plugin {
  return {
    name: 'own-runtime',
    apply: 'build',
    generateBundle: {
      order: 'pre',
      handler(_options, bundle) {
        const chunks = Object.values(bundle).filter((file) => file.type === 'chunk')
        const runtime = chunks.find(({ name }) => name === 'rolldown-runtime')
        if (!runtime) return
        for (const chunk of chunks) if (chunk.imports.includes(runtime.fileName)) bringAlong(chunk, runtime)
        delete bundle[runtime.fileName]
      },
    },
  }
}

function bringAlong(chunk: Rolldown.OutputChunk, { fileName, code }: Rolldown.OutputChunk): void {
  const own = code.replace(
    /export\s*\{(.*?)\};?/,
    (_all, names: string) => `return{${pairs(names, ([local, name]) => [name, local])}}`,
  )
  const file = fileName.split('/').pop()!.replaceAll('.', '\\.')
  const taken = chunk.code.replace(
    new RegExp(`import\\s*\\{([^}]*)\\}\\s*from\\s*"\\./${file}";?`),
    (_all, names: string) => `var{${pairs(names, ([name, local]) => [name, local])}}=(()=>{${own}})();`,
  )
  if (taken === chunk.code) throw new Error(`${chunk.fileName} asks for the bundler's lines in another way`)
  chunk.code = taken
  chunk.imports = chunk.imports.filter((name) => name !== fileName)
}

/** "a as b,c" as the members of an object. */
function pairs(names: string, order: (pair: [string, string]) => [string, string]): string {
  const found = names.split(',').map((name) => name.trim().split(/\s+as\s+/))
  return found.map(([from, to = from]) => order([from!, to!]).join(':')).join()
}
