/** What the states of lists and workspaces have in common. */
import { type Needs, type Observable, ObservableValue, peek, Scope, type Stop } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { List, Workspace } from '#contract/lists'
import type { QueuedAction } from '#contract/store'
import { isWorkspacePrivateChat } from '#shared/lists/resource-types'
import { showGoneToast } from './gone-toast'
import type { StateContext } from './states'

declare module '#client/core' {
  interface ApplicationEvents {
    /**
     * For whatever goes with being somewhere: notifications that count as read, chats, what was visited last. Told before
     * `TavrikUrlService` names the new address.
     */
    'tavrik-list-opened': [{ list: List }]
    'tavrik-workspace-opened': [{ workspace: Workspace }]
    'tavrik-entry-opened': [{ list: List; listEntry: ListEntry }]
    'tavrik-entry-closed': []
  }
}

/** An address names a record by its short id, or by its uuid while it has none. */
export const findParamsOf = (allId: string): { uuid: string } | { shortId: string } =>
  /^[\da-f-]{36}$/i.test(allId) ? { uuid: allId } : { shortId: allId }

/**
 * The navigation shows one organization: that of what was opened, as soon as it is known. One that this person is not
 * in changes nothing.
 */
export function selectOrganizationOf({ service }: StateContext, workspace: Workspace | undefined): Stop {
  const organizationId = workspace?.organizationId
  if (!organizationId || isWorkspacePrivateChat(workspace)) return () => {}
  const select = () => service('SelectedOrganizationService').setSelectedOrganizationId(organizationId)
  return ObservableValue.when(
    service('TavrikOrganizationService').organizationsById$,
    known => known[organizationId],
    select,
  )
}

/** In milliseconds. What is moved is missing for a moment. */
const grace = 500
/** In milliseconds. So long the next screen may take on a slow device. */
const timeToLeave = 4000
const archivesPlace = /^(DEPRECATE|DELETE)_(LIST|WORKSPACE)$/
export const isArchivingPlace = ({ TavrikStore }: Needs<'TavrikStore'>): boolean =>
  TavrikStore.getQueue().some(({ action }) => archivesPlace.test(action))
const leavesPlace = /^DELETE_(LIST|WORKSPACE)_ACCESS$/

/**
 * Answers whether such a change of this user waits for the server, or has had its answer for less than this many
 * milliseconds. What follows from it can arrive before the answer, and on a slow device long after it was made.
 */
export function followOwn(
  scope: Scope,
  { TavrikStore }: Needs<'TavrikStore'>,
  isMeant: (action: QueuedAction) => boolean,
  timeMs: number,
): () => boolean {
  let isQueued = false
  let lastQueuedAt = Number.NEGATIVE_INFINITY
  const note = () => {
    const wasQueued = isQueued
    isQueued = TavrikStore.getQueue().some(isMeant)
    if (wasQueued || isQueued) lastQueuedAt = performance.now()
  }
  note()
  scope.own(TavrikStore.onQueueChange(note))
  return () => {
    note()
    return performance.now() - lastQueuedAt < timeMs
  }
}

/** Answers whether this user has just left a place by themselves: it goes from here shortly after the server's answer. */
export const followLeaving = (scope: Scope, needs: Needs<'TavrikStore'>): (() => boolean) =>
  followOwn(scope, needs, ({ action }) => leavesPlace.test(action), timeToLeave)

/** Leads home when what is open is archived, or no longer shared with this person. */
export function leaveWhenGone({ service }: StateContext, findHeld: () => { name: string } | undefined): Stop {
  const scope = new Scope('leaveWhenGone')
  const name$: Observable<string | undefined> = scope.ComputedObservableValue(() => findHeld()?.name)
  const isArchiving = () => isArchivingPlace({ TavrikStore: service('TavrikStore') })
  const hasLeft = followLeaving(scope, { TavrikStore: service('TavrikStore') })
  let isOwnDoing = false
  let isLeaving = false
  let waited = 0
  const leave = async (name: string) => {
    if (findHeld()) return
    // Whoever archives it leads on by themselves, once the server has answered.
    if (isArchiving()) {
      isOwnDoing = true
      scope.after(grace, () => leave(name))
      return
    }
    if (isOwnDoing) {
      isOwnDoing = false
      scope.after(timeToLeave, () => leave(name))
      return
    }
    // It may have moved into a new folder that is still on its way.
    await Promise.allSettled([service('TavrikStore').syncAllUserResources()])
    // Whoever was signed out is told so, and finds their way back here.
    if (
      scope.isEnded ||
      findHeld() ||
      !service('AuthenticationService').isAuthenticated() ||
      service('AuthenticationService').isInterrupted()
    )
      return
    // A closed entry steps back in the history first: two ways at once end each other.
    if (peek(service('TavrikUrlService').state$).name.endsWith('.entry') && waited++ < 8) {
      scope.after(grace, () => leave(name))
      return
    }
    void service('TavrikUrlService').goToState({
      name: 'index',
      options: { location: 'replace', custom: { isForced: true } },
    })
    if (!isLeaving) showGoneToast({ ToastService: service('ToastService') }, { name })
  }
  scope.own(
    name$.onChange((name, before) => {
      if (name !== undefined || before === undefined) return
      isOwnDoing = isArchiving()
      isLeaving = hasLeft()
      scope.after(grace, () => leave(before))
    }),
  )
  return () => scope.end()
}
