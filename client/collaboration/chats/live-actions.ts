/** Who is typing or recording in which chat. Each message holds for two seconds: whoever goes on sends the next. */
import { type Needs, type Observable, ObservableValue, peek, text } from '#client/core'
import type { Workspace } from '#contract/lists'
import type { User } from '#contract/users'
import { type BroadcastType, broadcastTypes } from '#shared/constants/data-model/activities'
import { isWorkspacePrivateChat } from '#shared/lists/resource-types'
import { getChatLiveActionKey } from './chat'

export interface LiveAction {
  userId: number
  type: BroadcastType
}

const actionLifeMs = 2000
/**
 * Held as unknown so that includes accepts the unchecked type of a message.
 */
const types: readonly unknown[] = Object.values(broadcastTypes)

/**
 * Keeps, by chat key, who is acting there now. Broadcast messages put people in and timers take
 * them out; callers get a read-only view.
 */
export function followLiveActions({
  TavrikStore,
  AuthenticationService,
}: Needs<'TavrikStore' | 'AuthenticationService'>): Observable<Readonly<Record<string, readonly LiveAction[]>>> {
  const actions$ = ObservableValue<Readonly<Record<string, readonly LiveAction[]>>>({})
  // One timer for each pair of chat and user, so that somebody's action in one chat ends
  // independently of the same person's action in another.
  const timers = new Map<string, ReturnType<typeof setTimeout>>()
  const without = (key: string, userId: number) => (peek(actions$)[key] ?? []).filter(each => each.userId !== userId)

  TavrikStore.onAnyBroadcastMessage(({ resource, identifiers, message }) => {
    const { userId, type } = message as Partial<LiveAction>
    const ownId = AuthenticationService.getCurrentUserId()
    // The cast above checks nothing at run time, so the fields are tested here. One's own actions
    // are passed over too, and everything while there is no current user.
    if (!ownId || typeof userId !== 'number' || userId === ownId || !types.includes(type)) return
    const key = getChatLiveActionKey(
      'uuid' in identifiers
        ? { listId: identifiers.listId, listEntryUuid: identifiers.uuid }
        : { [resource === 'LIST' ? 'listId' : 'workspaceId']: identifiers.id },
    )
    if (!key) return
    // The user's former action in this chat makes way for the new one, so each user stands there
    // once, the latest first: if 5 is typing and 8 begins, the order is 8, 5.
    actions$.setValue({ ...peek(actions$), [key]: [{ userId, type: type as BroadcastType }, ...without(key, userId)] })
    const timer = `${key} ${userId}`
    // Without this the earlier timer would end the action too soon: typing told at 0 ms and again
    // at 1500 ms has to last until 3500 ms, not 2000.
    clearTimeout(timers.get(timer))
    timers.set(
      timer,
      setTimeout(() => {
        timers.delete(timer)
        // Reads the state of this moment, not of when the timer was set, so what others have begun
        // meanwhile survives. The key stays, with an empty array if nobody is left.
        actions$.setValue({ ...peek(actions$), [key]: without(key, userId) })
      }, actionLifeMs),
    )
  })
  return actions$.readOnly()
}

interface LiveActionText {
  action: LiveAction | null | undefined
  workspace: Workspace | null | undefined
  users: readonly Pick<User, 'id' | 'fullname'>[]
}

/** In a chat between two nobody needs to hear who it is. */
export function getLiveActionStringForChat({ action, workspace, users }: LiveActionText): string | null {
  if (!action) return null
  const isRecording = action.type === broadcastTypes.RECORDING_AUDIO
  if (workspace && isWorkspacePrivateChat(workspace))
    return text(isRecording ? 'CHAT_LIVE_ACTIONS.IS_RECORDING' : 'CHAT_LIVE_ACTIONS.IS_TYPING')
  const user = users.find(({ id }) => id === action.userId)?.fullname ?? text('SOMEONE')
  return text(isRecording ? 'CHAT_LIVE_ACTIONS.USER_IS_RECORDING' : 'CHAT_LIVE_ACTIONS.USER_IS_TYPING', { user })
}
