/*
 * Builds the app once before the tests, then prepares a database: a template on the server in
 * TEST_DATABASE_URL, or else one provided under "prepared".
 */
import type { TestProject } from 'vitest/node'
import { build } from '../scripts/ready.mjs'
import { preparedDatabase, preparedTemplate } from './setup'

declare module 'vitest' {
  interface ProvidedContext {
    prepared: string
  }
}

export default async function prepare(project: TestProject): Promise<void> {
  await build()
  const server = process.env.TEST_DATABASE_URL
  if (server) return preparedTemplate(server)
  project.provide('prepared', await preparedDatabase())
}
