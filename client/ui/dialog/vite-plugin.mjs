import { readdirSync } from 'node:fs'
import { basename } from 'node:path'

/**
 * The names of all dialogs, in small letters: `virtual:dialogs`. Their paths come with the first one that is opened.
 * @returns {import('vite').Plugin}
 */
export const dialogNames = () => ({
  name: 'dialog-names',
  resolveId: id => (id === 'virtual:dialogs' ? '\0virtual:dialogs' : undefined),
  load(id) {
    if (id !== '\0virtual:dialogs') return undefined
    const files = readdirSync('client', { recursive: true, encoding: 'utf8' }).filter(name =>
      name.endsWith('.dialog.tsx'),
    )
    const names = files.map(file => basename(file, '.dialog.tsx').replaceAll('-', '')).sort()
    return `export const dialogs = ${JSON.stringify(names.join(' '))}`
  },
})
