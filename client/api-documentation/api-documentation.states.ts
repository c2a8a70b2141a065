/** Everybody may read. The states inside change the address: the page shows what it says. */
import { defineStates } from '#client/shell'
import { states } from '#contract/define'

const documentationStates = states({
  apiDocumentation: { url: '/docs/api' },
  'apiDocumentation.overview': { url: '/overview/:page' },
  'apiDocumentation.type': { url: '/type/:typeId' },
  'apiDocumentation.route': { url: '/:group/:route' },
})

export default defineStates(documentationStates, {
  apiDocumentation: {
    title: () => 'API Documentation',
    view: () => import('./documentation-page').then(file => file.DocumentationPage),
  },
  'apiDocumentation.overview': {},
  'apiDocumentation.type': {},
  'apiDocumentation.route': {},
})

declare module '#contract/define' {
  interface States extends DocumentationStates {}
}
type DocumentationStates = typeof documentationStates
