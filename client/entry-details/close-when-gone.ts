import { isEqual } from 'es-toolkit'
import { getEntryDisplayString, type Observable, peek, type Scope } from '#client/core'
import { followLeaving, followOwn, isArchivingPlace, showGoneToast } from '#client/shell'
import type { DialogHandle } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import type { QueuedAction } from '#contract/store'

interface OpenEntry {
  listEntry$: Observable<ListEntry>
  list$: Observable<List>
  $dialog: DialogHandle<null>
}

/**
 * In milliseconds. So long after the answer to a hand-over the entry may take to leave this device: of a list where much
 * happens it hears every ten seconds.
 */
const timeToLeave = 20_000
/** What is chosen decides who sees an entry. Whoever only writes in it doesn't give it away. */
const isChosen = (key: string) => /_(persons|categories|date|checked|references)$/.test(key)

/**
 * Ends the details of an entry that was deleted, or that somebody took from this user's sight, and says so. Whoever handed
 * it over themselves knows.
 */
export function closeWhenGone(scope: Scope, { listEntry$, list$, $dialog }: OpenEntry): () => void {
  const store = scope.service('TavrikStore')
  const ToastService = scope.service('ToastService')
  const { getCurrentUserId, isAuthenticated } = scope.service('AuthenticationService')
  const hasLeft = followLeaving(scope, { TavrikStore: store })
  const { listId, uuid } = peek(listEntry$)
  const isOwnChoice = ({ action, identifiers, payload, error }: QueuedAction) =>
    action === 'UPDATE_LIST_ENTRY' &&
    !error &&
    isEqual(identifiers, { listId, uuid }) &&
    Object.keys(payload ?? {}).some(isChosen)
  const hasChosen = followOwn(scope, { TavrikStore: store }, isOwnChoice, timeToLeave)
  let handedOverAt = Number.NEGATIVE_INFINITY
  scope.own(
    listEntry$.onChange((entry, before) => {
      const keys = Object.keys(entry).filter(isChosen) as (keyof ListEntry)[]
      const isChoice = keys.some(key => !isEqual(entry[key], before?.[key]))
      if (isChoice)
        handedOverAt = entry.updated_by === getCurrentUserId() ? performance.now() : Number.NEGATIVE_INFINITY
    }),
  )
  return () => {
    void $dialog.cancel('entry gone')
    const entry = peek(listEntry$)
    const isHandedOver = performance.now() - handedOverAt < timeToLeave
    const isOwnDoing = isHandedOver || hasChosen() || hasLeft() || isArchivingPlace({ TavrikStore: store })
    // An archived one said so in its details, and one without a number never reached anybody.
    if (isOwnDoing || entry.deprecated_at || !entry.id || !isAuthenticated()) return
    showGoneToast({ ToastService }, { name: getEntryDisplayString(entry, peek(list$)) })
  }
}
