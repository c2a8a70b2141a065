import { text } from '#client/core'
import { defineStates, findParamsOf } from '#client/shell'
import { listStates } from '#contract/states'
import { TavrikError } from '#shared/errors/errors'
import { isListNotesList } from '#shared/lists/resource-types'

export default defineStates(
  { outlineGraph: listStates.outlineGraph },
  {
    outlineGraph: {
      element: 'tavrik-notebook-graph',
      params: { focusedListEntryUuids: { value: null, dynamic: true } },
      resolve: {
        async initialList({ service, params }) {
          const list = await service('WorkspacesAndListsLiveCache').getList(findParamsOf(params.listShortId))
          if (list.deprecated_at) throw new TavrikError('NOT_FOUND')
          const isShown = isListNotesList(list) && service('AppRules').isListSupportedByApp({ list })
          if (!isShown) throw new TavrikError('FEATURE_NOT_SUPPORTED_BY_APP')
          return list
        },
      },
      title: () => text('NOTEBOOK.GRAPH'),
    },
  },
)
