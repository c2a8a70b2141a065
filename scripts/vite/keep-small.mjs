import { filesWith } from './files-with.mjs'

/** Editors, charts, documents, formulas and the like. They belong behind an `import()`, which runs when one is first needed. */
const largeLibraries = new RegExp(
  `node_modules/(${[
    '@tiptap',
    'prosemirror-\\w+',
    'yjs',
    'y-\\w+',
    'chart\\.js',
    'fabric',
    'fflate',
    'highlight\\.js',
    'ical\\.js',
    'katex',
    'mammoth',
    'markdown-it',
    'pagedjs',
    'papaparse',
    'pdfmake',
    'read-excel-file',
    'turndown',
    'unicode-emoji-json',
    'uqr',
  ].join('|')})/`,
)

/** What the first screens begin with, of the page and of the store. */
const firstSources = [
  '/shell/start.tsx',
  '/home-files.ts',
  '/area-files.ts',
  '/home-screen.tsx',
  '/sidebar.tsx',
  '/list-page.tsx',
  '/host/serve.ts',
  '/host/areas.ts',
]

/** Stops the build when a large library comes with the first screens. @returns {import('vite').Plugin} */
export const keepSmall = () => ({
  name: 'keep-small',
  applyToEnvironment: ({ name }) => name === 'client',
  generateBundle(_, bundle) {
    const chunkOf = (/** @type {string} */ name) => {
      const file = bundle[name]
      return file?.type === 'chunk' ? file : undefined
    }
    const files = new Set(firstSources.flatMap(source => filesWith(source, bundle)))
    for (const file of files) for (const imported of chunkOf(file)?.imports ?? []) files.add(imported)
    for (const file of files) {
      const library = chunkOf(file)?.moduleIds.find(id => largeLibraries.test(id))
      if (!library) continue
      const { importers = [] } = this.getModuleInfo(library) ?? {}
      this.error(`${library} would load with the start of the page. Use import() in ${importers.join(', ')}`)
    }
  },
})
