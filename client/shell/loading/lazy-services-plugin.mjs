import { readdirSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { uniq } from 'es-toolkit'

/**
 * The names of all lazy modules, and which of them makes which service, so that one can be asked for by its own name:
 * `virtual:lazy-services`.
 * @returns {import('vite').Plugin}
 */
export const lazyServices = () => ({
  name: 'lazy-services',
  resolveId: id => (id === 'virtual:lazy-services' ? '\0virtual:lazy-services' : undefined),
  load(id) {
    if (id !== '\0virtual:lazy-services') return undefined
    const files = readdirSync('client', { recursive: true, encoding: 'utf8' }).filter(name => name.endsWith('.lazy.ts'))
    const services = files.flatMap(file =>
      [...readFileSync(join('client', file), 'utf8').matchAll(/\.factory\(\s*'(\w+)'/g)].map(([, service = '']) => [
        service,
        basename(file, '.lazy.ts'),
      ]),
    )
    const names = uniq(files.map(file => basename(file, '.lazy.ts')))
    return `export const lazyNames = ${JSON.stringify(names)}; export const moduleOfService = ${JSON.stringify(Object.fromEntries(services))}`
  },
})
