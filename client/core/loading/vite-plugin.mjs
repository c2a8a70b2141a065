/**
 * Each `import()` of the page goes through import-files.ts, with the names of all files that it needs.
 * @returns {import('vite').Plugin}
 */
export const sureImports = () => ({
  name: 'sure-imports',
  apply: 'build',
  enforce: 'pre',
  load: {
    filter: { id: /^\0vite\/preload-helper/ },
    handler: () => `
      import { importFiles } from '/client/core/loading/import-files.ts'
      export const __vitePreload = importFiles
      export const __vitePreloadThunk = (open, names) => importFiles(open, names).then(next => next?.())`,
  },
})
