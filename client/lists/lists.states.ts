import { after, defineStates } from '#client/shell'
import { homeStates, listStates } from '#contract/states'
import { normalizeStringForLink } from '#shared/text/link'

export default defineStates(
  { ...homeStates, ...listStates },
  {
    start: { redirectTo: 'index' },
    index: { view: () => import('./start-page').then(file => file.StartPage) },
    list: {
      view: () => import('./list-page').then(file => file.ListPage),
      params: { listName: { value: '', squash: true }, v: { dynamic: true } },
      resolve: {
        found: ({ service, params }) => service('ListDirectory').findList(params.listShortId),
        elements: after(['found'], ({ service }, { found }) => service('TavrikStore').elements({ listId: found.list.id }).load()),
      },
      // The address says what the list is called now.
      redirectTo: async ({ service, params }) => {
        const { list } = await service('ListDirectory').findList(params.listShortId)
        const listName = normalizeStringForLink(list.name)
        return params.listName === listName ? null : { state: 'list', params: { ...params, listName } }
      },
    },
  },
)
