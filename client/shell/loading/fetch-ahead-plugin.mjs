import { difference, uniq } from 'es-toolkit'
import { filesWith } from '../../../scripts/vite/files-with.mjs'

/**
 * For home, the areas and a list, with their styles. The service worker puts them to use: see its `keepPage`.
 * @param {import('vite').Rolldown.OutputBundle} bundle @returns {import('vite').HtmlTagDescriptor}
 */
function linksToFirstScreens(bundle) {
  const wanted = ['home-files.ts', 'area-files.ts', 'home-screen.tsx', 'list-page.tsx'].flatMap(source =>
    filesWith(`/${source}`, bundle),
  )
  const scripts = difference(uniq(wanted), filesWith('/shell/modules.ts', bundle))
  const styles = scripts.flatMap(name => {
    const file = bundle[name]
    return file?.type === 'chunk' ? [...(file.viteMetadata?.importedCss ?? [])] : []
  })
  const link = (/** @type {string} */ rel) => (/** @type {string} */ file) => ({
    tag: 'link',
    attrs: { rel, crossorigin: true, href: `/${file}` },
  })
  const children = [...scripts.map(link('modulepreload')), ...styles.map(link('stylesheet'))]
  return { tag: 'template', attrs: { id: 'tavrik-first-screens' }, children, injectTo: 'head' }
}

/**
 * Names in the page what it fetches ahead: see fetch-ahead.ts, and the first script of index.html. On a far line each
 * round counts, so that script asks for what the page's own one would ask for once it has come and run. It stands before
 * all styles, since a script waits for those above it. A page kept on the device has these files at hand.
 * @returns {import('vite').Plugin}
 */
export const nameFilesAhead = () => ({
  name: 'name-files-ahead',
  transformIndexHtml(_, { bundle }) {
    if (!bundle) return []
    const filesOf = (/** @type {string[]} */ ...sources) => uniq(sources.flatMap(source => filesWith(source, bundle)))
    const start = filesOf('/shell/modules.ts')
    const home = difference(filesOf('/loading/home-files.ts'), start)
    const form = difference(filesOf('/loading/form-files.ts', '/forms/screens.ts', '/forms/run/public-form.tsx'), start)
    const beyondHome = (/** @type {string[]} */ ...sources) => difference(filesOf(...sources), [...start, ...home])
    // Most browsers run the shared thread.
    const store = filesOf('/sdk/shared-worker.ts', '/sdk/host/store.ts')
    const storeAreas = difference(filesOf('/sdk/host/areas.ts'), [...store, ...home])
    /** @type {Record<string, string[]>} */
    const filesAhead = {
      // The page asks for what both run.
      store: difference(store, start),
      'store-areas': storeAreas,
      handlers: difference(filesOf('/sdk/actions/find-handlers.ts'), [...store, ...home, ...storeAreas]),
      home,
      form,
      'home-screen': beyondHome('/classic/home-screen.tsx'),
      'list-screen': beyondHome('/loading/area-files.ts', '/lists/list-page.tsx'),
    }
    for (const language of ['en', 'de'])
      for (const step of ['entrance', 'home', 'areas'])
        filesAhead[`${step}-${language}`] = beyondHome(`virtual:texts/${language}/${step}`)
    /** @type {import('vite').HtmlTagDescriptor[]} */
    const named = Object.entries(filesAhead).map(([step, files]) => ({
      tag: 'meta',
      attrs: { name: `tavrik-${step}`, content: files.map(file => `/${file}`).join(' ') },
      // Before the script that reads them.
      injectTo: 'head-prepend',
    }))
    return [...named, linksToFirstScreens(bundle)]
  },
})
