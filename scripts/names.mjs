// Keeps names that can be searched for: a type says what it holds, and a limit is called `max…` or `min…`.
import { readdirSync, readFileSync } from 'node:fs'
import { posix } from 'node:path'

const folders = ['SharedUtils', 'sdk', 'server', 'client', 'journeys', 'bench']
const vagueType =
  /^(?:About|Acted|Answered|Asked|Asking|Changed|Chosen|Described|Done|Found|From|Given|Held|Kept|Known|Named|Needed|Offered|Opened|Place|Placed|Said|Sent|Shown|Surroundings|Told|Wanted|Way|Where|Written)$/
const typeStart = /^(?:export )?(?:declare )?(?:interface|type) (?<name>\w+)(?! from|,| \})/
const limitStart =
  /^(?:export )?const \[?(?:\w+, )*(?<name>(?:deepest|fewest|largest|least|longest|most|shortest|smallest)[A-Z]\w*)/

/** Each fault on a line. */
export function nameFaults() {
  /** @type {string[]} */
  const faults = []
  const files = folders
    .flatMap(folder =>
      readdirSync(folder, { recursive: true }).map(name => posix.join(folder, `${name}`.replaceAll('\\', '/'))),
    )
    .filter(file => /\.tsx?$/.test(file))
  for (const file of files)
    for (const [index, line] of readFileSync(file, 'utf8').split('\n').entries()) {
      const type = typeStart.exec(line)?.groups?.name
      const limit = limitStart.exec(line)?.groups?.name
      if (limit) faults.push(`${file}:${index + 1} ${limit} is a limit: call it max… or min…, with its unit`)
      if (type && vagueType.test(type))
        faults.push(`${file}:${index + 1} ${type} says nothing: name the type after what it holds`)
    }
  return faults
}
