// Gives tests of screens the whole page in a few files. Each test file has a page of its own, which would else fetch some
// 2000 sources, one by one.
import { mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { join, relative } from 'node:path'
import { build } from 'vite'

const root = join(import.meta.dirname, '..')
const bundles = join(root, 'node_modules', '.vite', 'pages')

/** The others import little. What is mocked has to stand in a file of its own. */
const isWhole = (/** @type {string} */ source) => source.includes('openTestPage') && !source.includes('vi.mock(')
const needsPage = (/** @type {string} */ file) => file.endsWith('.test.tsx') && isWhole(readFileSync(file, 'utf8'))
const nameOf = (/** @type {string} */ file) => relative(root, file).replace(/\W/g, '_')
/** As the server of the tests knows a file. */
const urlOf = (/** @type {string} */ file) => `/${relative(root, file).replaceAll('\\', '/')}`

/**
 * For runs that end by themselves: whoever watches gets the sources, of which only the changed ones are fetched anew.
 * @param {import('vite').Plugin[]} virtual : plugins that give the page modules which are no files
 * @returns {import('vitest/config').Plugin}
 */
export function pageBundle(virtual) {
  const folder = join(bundles, String(process.pid))
  /** @type {import('vitest/node').Vitest | undefined} */
  let vitest
  /** @type {Promise<boolean> | undefined} */
  let isBuilt
  return {
    name: 'page-bundle',
    enforce: 'pre',
    configureVitest(context) {
      vitest = context.vitest
    },
    async load(id) {
      const [file = ''] = id.split('?')
      if (!vitest || vitest.config.watch || !needsPage(file)) return undefined
      isBuilt ??= bundle(vitest.state.getPaths().filter(needsPage), folder, virtual)
      return (await isBuilt) ? `import ${JSON.stringify(urlOf(join(folder, `${nameOf(file)}.js`)))}` : undefined
    },
    closeBundle: () => rmSync(folder, { recursive: true, force: true }),
  }
}

/**
 * @param {string[]} files @param {string} folder @param {import('vite').Plugin[]} virtual
 * @returns {Promise<boolean>} false where a source can't be read: then only its own tests fail
 */
async function bundle(files, folder, virtual) {
  removeLeftovers()
  try {
    await build({
      configFile: false,
      root,
      base: `${urlOf(folder)}/`,
      publicDir: false,
      mode: 'test',
      logLevel: 'silent',
      define: { 'import.meta.env.TAVRIK_VERSION': '"test"' },
      plugins: [stylesInScripts(), workersAsSources(), ...virtual.map(asWhenServed)],
      build: {
        outDir: folder,
        target: 'esnext',
        minify: false,
        sourcemap: true,
        modulePreload: false,
        rolldownOptions: {
          input: Object.fromEntries(files.map(file => [nameOf(file), file])),
          external: /^@?vitest\b/,
          treeshake: false,
          output: {
            entryFileNames: '[name].js',
            chunkFileNames: '[name]-[hash].js',
            codeSplitting: { groups: [{ name: 'page', test: /client.testing.index\.tsx$/ }] },
          },
        },
      },
    })
    return true
  } catch (error) {
    console.warn(`The page could not be bundled, so its tests take longer. ${error}`)
    return false
  }
}

/** Of runs that were killed. */
function removeLeftovers() {
  mkdirSync(bundles, { recursive: true })
  for (const name of readdirSync(bundles))
    try {
      process.kill(Number(name), 0)
    } catch {
      rmSync(join(bundles, name), { recursive: true, force: true })
    }
}

/** A build leaves out what only development needs, such as the reader of messages. @param {import('vite').Plugin} plugin */
function asWhenServed(plugin) {
  const { configResolved } = plugin
  return {
    ...plugin,
    config: undefined,
    configResolved: (/** @type {import('vite').ResolvedConfig} */ config) =>
      typeof configResolved === 'function' &&
      configResolved.call(/** @type {never} */ ({}), { ...config, command: 'serve' }),
  }
}

/** A build writes styles into files that only a start page would ask for. @returns {import('vite').Plugin} */
function stylesInScripts() {
  const mark = '\0style:'
  return {
    name: 'styles-in-scripts',
    enforce: 'pre',
    async resolveId(source, importer, options) {
      if (!source.endsWith('.css') || importer?.endsWith('.css')) return undefined
      const style = await this.resolve(source, importer, { ...options, skipSelf: true })
      return style && { id: `${mark}${style.id}.js`, moduleSideEffects: true }
    },
    load(id) {
      if (!id.startsWith(mark)) return undefined
      const file = id.slice(mark.length, -'.js'.length)
      return `import textContent from ${JSON.stringify(`${file}?inline`)}
        document.head.append(Object.assign(document.createElement('style'), { textContent }))`
    },
  }
}

/** Few tests start a worker, so none is built: it comes from the server of the tests. @returns {import('vite').Plugin} */
function workersAsSources() {
  const urlOfWorker = (/** @type {string} */ file) => JSON.stringify(`${urlOf(file)}?worker_file&type=module`)
  return {
    name: 'workers-as-sources',
    enforce: 'pre',
    load: id => (id.endsWith('?worker&url') ? `export default ${urlOfWorker(id.split('?')[0] ?? '')}` : undefined),
    transform(code, id) {
      if (!code.includes('import.meta.url')) return undefined
      const place = (/** @type {string} */ _, /** @type {string} */ path) =>
        `new URL(${urlOfWorker(join(id, '..', path))}, location.origin)`
      return { code: code.replace(/new URL\('(\.[^']+)', import\.meta\.url\)/g, place), map: null }
    },
  }
}
