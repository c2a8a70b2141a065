// `node client/ui/icons/write-names.mjs`: writes the names of all icons for the type checker, after the icon package
// was renewed.
import { writeFileSync } from 'node:fs'
import { readIcons } from './read-icons.mjs'

const lines = ['']
for (const name of [...readIcons().keys()].sort()) {
  if ((lines.at(-1) ?? '').length + name.length > 150) lines.push('')
  lines.push(`${lines.pop()} | '${name}'`)
}
const text = `// Written by write-names.mjs.
// biome-ignore format: one name a line would be seven thousand lines
export type IconName =
${lines.map(line => ` ${line}`).join('\n')}
`
writeFileSync(new URL('names.ts', import.meta.url), text)
