import { hasAllId } from '#contract/lists'
import { defineLoaders } from '../interfaces'
import { awaitFirstCopy } from './first-copy'

export default defineLoaders(({ optimisticState, tavrikFetch, command }) => {
  const held = () => optimisticState.getData().get('WORKSPACES_WITH_LISTS', {})
  return {
    WORKSPACES_WITH_LISTS: {
      async load() {
        await optimisticState.initialLoad
        await awaitFirstCopy({ optimisticState, command }, () => held() !== undefined)
        return held() ?? []
      },
    },
    WORKSPACES: { loadDeprecated: () => tavrikFetch('GET users/me/deprecated-workspaces') },
    WORKSPACE: {
      async load({ id }) {
        await optimisticState.initialLoad
        return (
          held()?.find(workspace => hasAllId(workspace, id)) ??
          tavrikFetch('GET workspaces/:workspaceAllId', { workspaceAllId: id })
        )
      },
    },
  }
})
