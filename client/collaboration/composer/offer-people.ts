import { type Observable, ObservableValue, peek, type Scope, type Stop } from '#client/core'
import { mentions } from '#client/ui'
import type { Activity } from '#contract/activities'
import { findRemarks } from './who-sees'

/** Behind an "@" in a comment that is edited stand the same people as in a new one. */
export const offerPeople =
  (scope: Scope, activity$: Observable<Activity>) =>
  (editor: HTMLElement): Stop => {
    const { listId, listEntryUUID, workspaceId } = peek(activity$)
    const list = listId ? peek(scope.service('WorkspacesAndListsLiveCache').listsById$)[listId] : undefined
    return mentions(scope, {
      ...(list && { list }),
      ...(workspaceId && { workspace: { id: workspaceId } }),
      async findRemarks(people) {
        const entry =
          list?.id && listEntryUUID
            ? await scope
                .service('TavrikStore')
                .entry({ listId: list.id, uuid: listEntryUUID })
                .load({ loadFromCache: true })
            : null
        return findRemarks(scope, { list$: ObservableValue(list), listEntry$: ObservableValue(entry) }, people)
      },
    })(editor)
  }
