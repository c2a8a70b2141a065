/** The tour once more, on the list that is open, else on the first one that has a view for it. */
import { ignoreCancel, type Needs } from '#client/core'
import type { List } from '#contract/lists'
import type { SavedView } from '#contract/views'
import { viewTypes } from '#shared/views/view-types'

declare module '#client/core' {
  interface Services {
    restartBaseOnboardingFlow: () => Promise<unknown>
  }
}

const shown: readonly number[] = [viewTypes.KANBAN, viewTypes.LIST, viewTypes.TABLE]

export const restartNeeds = [
  'BaseOnboardingFlow',
  'CollectionService',
  'TavrikStore',
  'WorkspacesAndListsLiveCache',
] as const

export const makeRestartFlow = ({
  BaseOnboardingFlow,
  CollectionService,
  TavrikStore,
  WorkspacesAndListsLiveCache,
}: Needs<(typeof restartNeeds)[number]>) => {
  async function findPlace(): Promise<{ list: List; view: SavedView } | undefined> {
    const list = CollectionService.getList()
    const view = CollectionService.getView()
    if (list && view && shown.includes(view.type)) return { list, view }
    for (const each of await WorkspacesAndListsLiveCache.getLists()) {
      const views = await TavrikStore.listViews({ listId: each.id }).load()
      const fitting = views.find(({ type }) => shown.includes(type))
      if (fitting) return { list: each, view: fitting }
    }
    return undefined
  }
  return async () => {
    const place = await findPlace()
    // Whoever ends it has what they want.
    return place && BaseOnboardingFlow(place).catch(ignoreCancel)
  }
}
