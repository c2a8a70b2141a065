import { hasAllId } from '#contract/lists'
import { defineLoaders } from '../interfaces'

export default defineLoaders(({ optimisticState, tavrikFetch }) => ({
  LIST: {
    async load({ id }) {
      await optimisticState.initialLoad
      const workspaces = optimisticState.getData().get('WORKSPACES_WITH_LISTS', {}) ?? []
      const held = workspaces.flatMap(({ lists }) => lists ?? []).find(list => hasAllId(list, id))
      // Lists that are only shared by a link lie in none of the person's workspaces.
      return held ?? tavrikFetch('GET lists/:listAllId', { listAllId: id })
    },
    loadStatistics: ({ id }) => tavrikFetch('GET lists/:listAllId/statistics', { listAllId: id }),
    loadCriticalPaths: ({ id }, fields) =>
      tavrikFetch('GET lists/:listAllId/dependencies/:dependencyElementAllId/dates/:dateElementAllId/critical-paths', {
        listAllId: id,
        ...fields,
      }),
    loadExportedListFiles: ({ id }, selection) =>
      tavrikFetch('POST lists/:listAllId/export-files', selection ?? {}, { listAllId: id }),
  },
}))
