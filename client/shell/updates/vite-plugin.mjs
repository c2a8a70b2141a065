import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { layPackedBeside } from '../../../scripts/vite/pack.mjs'
import { languageOf } from '../language/vite-plugin.mjs'

/** In bytes. On the way a file of this size costs less than its request. */
const maxSmallFile = 8000

/**
 * Tells the service worker, which is built after the page, what the page's build wrote: `virtual:build`.
 * @returns {import('vite').Plugin}
 */
export function builtFiles() {
  /** @type {Set<string>} */
  const files = new Set()
  /** Of each language: the device keeps those that people read there. @type {Record<string, string[]>} */
  const texts = {}
  let small = { address: '', files: /** @type {string[]} */ ([]) }
  /** All small files in one: a line to a far server was busy for most of a minute with their requests. */
  async function writeSmallFiles(/** @type {string} */ dir) {
    const contents = Object.fromEntries(
      [...files].sort().flatMap(file => {
        const bytes = /\.(js|css|json|svg)$/.test(file) ? readFileSync(join(dir, file)) : undefined
        return bytes && bytes.length <= maxSmallFile ? [[file, bytes.toString()]] : []
      }),
    )
    const text = JSON.stringify(contents)
    const hash = createHash('sha256').update(text).digest('hex').slice(0, 8)
    small = { address: `/assets/small-${hash}.json`, files: Object.keys(contents) }
    await writeFile(join(dir, small.address), text)
    await layPackedBeside(join(dir, small.address))
  }
  const version = createHash('sha256')
  let firstScript = ''
  return {
    name: 'built-files',
    sharedDuringBuild: true,
    async writeBundle({ dir = '' }, bundle) {
      if (this.environment.name !== 'client') return
      for (const [name, file] of Object.entries(bundle)) {
        version.update(name).update(file.type === 'asset' ? file.source : '')
        // Browsers that have service workers read woff2, and the catalogue is for developers.
        const language = file.type === 'chunk' && languageOf(file)
        if (language) texts[language] = [...(texts[language] ?? []), `/${name}`]
        else if (name.startsWith('assets/') && !/\.(ttf|woff)$|\.sample-/.test(name)) files.add(`/${name}`)
        if (file.type === 'asset' && name === 'index.html')
          firstScript = /<script [^>]*src="([^"]+)"/.exec(String(file.source))?.[1] ?? ''
      }
      await writeSmallFiles(dir)
    },
    resolveId: id => (id === 'virtual:build' ? '\0virtual:build' : undefined),
    load(id) {
      if (id !== '\0virtual:build') return undefined
      const build = { files: [...files].sort(), small, texts, firstScript, version: version.digest('hex').slice(0, 8) }
      return Object.entries(build)
        .map(([name, value]) => `export const ${name} = ${JSON.stringify(value)}`)
        .join('\n')
    },
  }
}
