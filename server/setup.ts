/**
 * What whoever runs this server has set up: environment variables, or `settings.json` in the data folder with the names in
 * small letters and without `TAVRIK_`. Each area names its own.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { isPlainObject } from 'es-toolkit'
import { SetupError } from './log'

/** `read('meeting_domain')` looks for TAVRIK_MEETING_DOMAIN, then for "meeting_domain". What is empty counts as not set. */
export type ReadSetup<Name extends string> = (name: Name) => string | undefined

const known = new Set<string>()

/** Whatever else stands in the file is refused: a misspelt "smtp" would let anybody in under any address. */
export function defineSetup<const Name extends string>(...names: readonly Name[]) {
  for (const name of names) known.add(name)
  return (folder: string, environment: NodeJS.ProcessEnv = process.env): ReadSetup<Name> => {
    const file = join(folder, 'settings.json')
    const written = existsSync(file) ? readSettings(file) : {}
    // What the environment can only hold as JSON may stand there as it is.
    const write = (value: unknown) => (isPlainObject(value) ? JSON.stringify(value) : String(value ?? ''))
    return name => environment[`TAVRIK_${name.toUpperCase()}`] || write(written[name]) || undefined
  }
}

function readSettings(file: string): Record<string, unknown> {
  const refuse = (why: string) => new SetupError(`The settings ${file} can't be read: ${why}`)
  let written: unknown
  try {
    written = JSON.parse(readFileSync(file, 'utf8'))
  } catch (error) {
    // The message of a parser quotes what stands there, such as a password.
    throw refuse(error instanceof SyntaxError ? 'they are no valid JSON' : (error as Error).message)
  }
  if (!isPlainObject(written)) throw refuse('they are no object, as { "address": "https://tavrik.example.org" }')
  const unknown = Object.keys(written).filter(name => !known.has(name))
  if (unknown.length)
    throw refuse(
      `nothing is called ${unknown.map(name => `"${name}"`).join(', ')}. docs/settings.md has all names; here they are in small letters and without TAVRIK_`,
    )
  return written
}
