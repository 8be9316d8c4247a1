import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import type { TestProject } from 'vitest/node'
import { preparedDatabase, preparedTemplate } from './setup'

declare module 'vitest' {
  interface ProvidedContext {
    prepared: string
  }
}

export default async function prepare(project: TestProject): Promise<void> {
  const server = process.env.TEST_DATABASE_URL
  if (server) return preparedTemplate(server)
  const seeds = createHash('sha256')
  for (const name of readdirSync(resolve('backend/seed')).sort())
    seeds.update(readFileSync(resolve('backend/seed', name)))
  project.provide('prepared', await preparedDatabase(seeds.digest('hex').slice(0, 12)))
}
