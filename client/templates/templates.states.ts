/** Everybody may look around here. Those inside change the address: the page shows what it says. */
import { defineStates } from '#client/shell'
import { states } from '#contract/define'

const templateStates = states({
  templates: { url: '/templates' },
  'templates.details': { url: '/:templateId' },
  'templates.categories': { url: '/categories/:categoryId' },
  'templates.categories.template': { url: '/:templateId' },
})

export default defineStates(templateStates, {
  templates: {
    module: 'tavrik.templates',
    view: () => import('./templates-page').then(file => file.TemplatesPage),
    params: { currentWorkspace: { value: null } },
    resolve: { templateData: ({ service, params }) => service('TemplatesService').load(params.currentWorkspace) },
  },
  'templates.details': {},
  'templates.categories': {},
  'templates.categories.template': {},
})

declare module '#contract/define' {
  interface States extends TemplateStates {}
}
type TemplateStates = typeof templateStates
