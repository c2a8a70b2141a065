/**
 * `TavrikRecentListsService`: the lists that the person opened last, newest first. They lie in their settings, so every
 * device knows them.
 */
import { uniq } from 'es-toolkit'
import { type Needs, peek, Scope } from '#client/core'
import type { List } from '#contract/lists'

export type TavrikRecentListsService = ReturnType<typeof makeRecentListsService>

declare module '#client/core' {
  interface Services {
    TavrikRecentListsService: TavrikRecentListsService
  }
}

const maxKept = 10

export function makeRecentListsService({
  AuthenticationService,
  WorkspacesAndListsLiveCache,
}: Needs<'AuthenticationService' | 'WorkspacesAndListsLiveCache'>) {
  const scope = new Scope('TavrikRecentListsService')
  const shortIds$ = scope.DistinctObservableValue(
    () => AuthenticationService.getUserSettings().recentListShortIds ?? [],
  )
  return {
    /** One that this app does not show, or that is archived, keeps its place in the settings. */
    recentLists$: scope.ComputedObservableValue((): readonly List[] => {
      const known = new Map(WorkspacesAndListsLiveCache.lists$.getValue().map(list => [list.shortId, list]))
      return shortIds$.getValue().flatMap(shortId => known.get(shortId) ?? [])
    }),
    async setMostRecentList({ list: { shortId } }: { list: Pick<List, 'shortId'> }): Promise<void> {
      const before = peek(shortIds$)
      if (!shortId || before[0] === shortId) return
      // It is nobody's work: neither a waiting change to be told of, nor a failure to be asked about.
      await AuthenticationService.updateUserSettings(
        { recentListShortIds: uniq([shortId, ...before]).slice(0, maxKept) },
        { failSilently: true },
      )
    },
  }
}
