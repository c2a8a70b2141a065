/**
 * What whoever runs this server has set up: environment variables, or `settings.json` in the data folder with the names in
 * small letters and without `TAVRIK_`.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { isPlainObject } from 'es-toolkit'
import { SetupError } from './log'

/** `read('meeting_domain')` looks for TAVRIK_MEETING_DOMAIN, then for "meeting_domain". What is empty counts as not set. */
export type ReadSetup = (name: string) => string | undefined

export function openSetup(folder: string, environment: NodeJS.ProcessEnv = process.env): ReadSetup {
  const file = join(folder, 'settings.json')
  const written = existsSync(file) ? readSettings(file) : {}
  // What the environment can only hold as JSON may stand there as it is.
  const write = (value: unknown) => (isPlainObject(value) ? JSON.stringify(value) : String(value ?? ''))
  return name => environment[`TAVRIK_${name.toUpperCase()}`] || write(written[name]) || undefined
}

function readSettings(file: string): Record<string, unknown> {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch (error) {
    // The message of a parser quotes what stands there, such as a password.
    const why = error instanceof SyntaxError ? 'they are no valid JSON' : (error as Error).message
    throw new SetupError(`The settings ${file} can't be read: ${why}`)
  }
}
