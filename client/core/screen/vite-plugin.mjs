/**
 * During development the components of an edited file are swapped where they stand; any other file loads the page anew.
 * @returns {import('vite').Plugin}
 */
export const swapComponents = () => ({
  name: 'swap-components',
  apply: (_, { command }) => command === 'serve' && !process.env.VITEST,
  transform: {
    filter: { id: /\/client\/(?!core\/).*\.tsx$/ },
    handler(code, id) {
      const swap = 'edited => edited && (replaceComponents(self, edited) || import.meta.hot.invalidate())'
      return `${code}
          import * as self from ${JSON.stringify(id)}
          import { replaceComponents } from '#client/core'
          if (import.meta.hot) import.meta.hot.accept(${swap})`
    },
  },
})
