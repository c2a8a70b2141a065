/**
 * Builds the threads of the store together with the page. What both run then lies in files of its own, which a browser
 * fetches once.
 */
import { dirname, join, resolve } from 'node:path'
import { memoize } from 'es-toolkit'

const root = join(import.meta.dirname, '..')

/** @returns {import('vite').Plugin} */
export const storeThreads = () => ({
  name: 'store-threads',
  apply: 'build',
  // Before Vite finds them, which builds each thread by itself.
  enforce: 'pre',
  applyToEnvironment: ({ name }) => name === 'client',
  transform: {
    filter: { id: /\/sdk\/connect\.ts$/ },
    handler(code, id) {
      const thread = /new URL\('\.\/([\w-]+)\.ts', import\.meta\.url\)/g
      return code.replace(thread, (_, name) => {
        const source = join(dirname(id), `${name}.ts`)
        return `import.meta.ROLLDOWN_FILE_URL_${this.emitFile({ type: 'chunk', id: source, name })}`
      })
    },
  },
  generateBundle(_, bundle) {
    const holds = (/** @type {string} */ name, /** @type {string} */ folder) => {
      const file = bundle[name]
      return file?.type === 'chunk' && file.moduleIds.find(id => id.startsWith(join(root, folder)))
    }
    for (const [name, file] of Object.entries(bundle)) {
      if (file.type !== 'chunk' || !holds(name, 'sdk/host/') || holds(name, 'client/')) continue
      for (const imported of file.imports) {
        const ofPage = !/\bshared(-\w+)?-/.test(imported) && holds(imported, 'client/')
        if (ofPage) this.error(`The store would load ${ofPage} of the page, with ${imported}: see sharedChunks.`)
      }
    }
  },
})

/** The files of what both run, each with the sources with which the page and the store begin that step. */
const steps = Object.entries({
  shared: ['client/shell/start.tsx', 'client/account/login-page.tsx', 'sdk/host/serve.ts'],
  'shared-home': ['client/shell/loading/home-files.ts', 'client/home/classic/home-screen.tsx', 'sdk/host/areas.ts'],
  'shared-form': ['client/forms/run/public-form.tsx', 'client/forms/controls/text/text-control.tsx'],
  'shared-areas': [
    'client/shell/loading/area-files.ts',
    'client/lists/list-page.tsx',
    'sdk/actions/find-handlers.ts',
    'sdk/queries/list-views.ts',
  ],
})

/**
 * Groups for the bundler, the first step first: a source lies with the first one that needs it.
 * @returns {import('vite').Rolldown.CodeSplittingGroup[]}
 */
export function sharedChunks() {
  /** @type {Map<string, string> | undefined} */
  let chunks
  return steps.map(([name], index) => ({
    name(id, graph) {
      chunks ??= divide(graph)
      return chunks.get(id) === name ? name : null
    },
    priority: 10 - index,
  }))
}

/** @typedef {import('vite').Rolldown.ChunkingContext} Graph */

/** @param {Graph} graph */
function divide(graph) {
  const findRun = readGraph(graph)
  const ofStore = findRun(['sdk/host/serve.ts'], () => true)
  // Where no thread can be had, the page runs the store itself.
  const ofPage = findRun(['client/shell/main.ts'], id => !id.includes('/sdk/host/'))
  /** @type {Map<string, string>} */
  const chunks = new Map()
  for (const [name, sources] of steps)
    for (const id of findRun(sources)) if (!chunks.has(id) && ofStore.has(id) && ofPage.has(id)) chunks.set(id, name)
  return chunks
}

/** Finds all that runs with some sources. @param {Graph} graph */
function readGraph(graph) {
  const importsOf = memoize((/** @type {string} */ id) => readImports(id, graph))

  /** What a file only hands on of others, as an index does, runs for whoever asks for it. @returns {string[]} */
  function findExport(/** @type {string} */ id, /** @type {string} */ name) {
    const handedOn = importsOf(id).filter(({ isHandedOn }) => isHandedOn)
    for (const { from, names } of handedOn) {
      const [there] = names.find(([, here]) => here === name) ?? []
      if (there) return findExport(from, there)
    }
    if (graph.getModuleInfo(id)?.exports.includes(name)) return [id]
    return handedOn.flatMap(({ from, names }) => (names.length ? [] : findExport(from, name)))
  }

  /** `isFollowed`: of what is imported later. */
  return (/** @type {string[]} */ sources, isFollowed = (/** @type {string} */ _id) => false) => {
    const found = new Set(sources.map(source => join(root, source)))
    for (const id of found)
      if (!graph.getModuleInfo(id)) throw new Error(`${id}, which sdk/vite-plugin.mjs names, is gone`)
    for (const id of found) {
      for (const { from, names, isHandedOn } of importsOf(id))
        if (!isHandedOn)
          for (const run of names.length ? names.flatMap(([name = '']) => findExport(from, name)) : [from])
            found.add(run)
      for (const next of graph.getModuleInfo(id)?.dynamicallyImportedIds ?? []) if (isFollowed(next)) found.add(next)
    }
    return found
  }
}

const statement =
  /\b(import|export)\s*(?:([\w$]+)\s*,?\s*)?(?:\{([^}]*)\}|\*(?:\s*as\s+[\w$]+)?)?\s*(?:from\s*)?(["'])([^"'\n]+)\4;?/g
const exportList = /\bexport\s*\{([^}]*)\};?/g

/** `names`: none where all of it runs. @param {string} id @param {Graph} graph */
function readImports(id, graph) {
  const { code, importedIds = [] } = graph.getModuleInfo(id) ?? {}
  const text = code ?? ''
  const onlyHandsOn = !text.replace(statement, '').replace(exportList, '').trim()
  const imports = [...text.matchAll(statement)].flatMap(([, kind, whole, names = '', , address = '']) => {
    const from = importedIds.find(each => isAt(each, address, id))
    return from ? { from, names: whole ? [] : namesIn(names), isHandedOn: kind === 'export' || onlyHandsOn } : []
  })
  const known = new Set(imports.map(({ from }) => from))
  const others = importedIds.filter(each => !known.has(each))
  return [...imports, ...others.map(from => ({ from, names: namesIn(''), isHandedOn: false }))]
}

/** Pairs of what something is called there and here. */
const namesIn = (/** @type {string} */ list) =>
  list.split(',').flatMap(each => {
    const [there, here = there] = each.trim().split(/\s+as\s+/)
    return there && here ? [[there, here]] : []
  })

/** @param {string} id @param {string} address @param {string} importer */
function isAt(id, address, importer) {
  if (!/^[.#]/.test(address)) return id.includes(`/node_modules/${address}/`)
  const path = address.startsWith('.') ? resolve(dirname(importer), address) : address.replace(/^#\w+/, '')
  return [id, id.replace(/\.\w+$/, ''), id.replace(/\/index\.\w+$/, '')].some(each => each.endsWith(path))
}
