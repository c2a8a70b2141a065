// Finds style variables that nothing sets: a style that asks for one is dropped without a word.
import { readdirSync, readFileSync } from 'node:fs'
import { posix } from 'node:path'

/** Each fault on a line. */
export function styleFaults() {
  const files = readdirSync('client', { recursive: true })
    .map(name => posix.join('client', `${name}`.replaceAll('\\', '/')))
    .filter(file => /\.(?:css|tsx?)$/.test(file))
  /** @type {Set<string>} */
  const set = new Set()
  /** @type {{ name: string, place: string }[]} */
  const asked = []
  for (const file of [...files, 'index.html'])
    for (const [index, line] of readFileSync(file, 'utf8').split('\n').entries()) {
      for (const [, name = ''] of line.matchAll(/(?<!var\()(--[\w-]+)(?=['"`]?\]?\s*[:,=])/g)) set.add(name)
      for (const [, name = ''] of line.matchAll(/var\((--[\w-]+)/g)) asked.push({ name, place: `${file}:${index + 1}` })
    }
  return asked.flatMap(({ name, place }) => (set.has(name) ? [] : `${place} ${name} is set nowhere`))
}
