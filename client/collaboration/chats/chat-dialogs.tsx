/** The chats of an entry, a list and a workspace as dialogs, for screens without docked windows. */
import './chat-dialogs.css'
import { type Observable, ObservableValue, peek, type Scope, text } from '#client/core'
import { type DialogHandle, DialogHeader, type DialogOptions, Loaded, load, Notice } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List, Workspace } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import { MeetingButton } from '../meetings/meeting-button'
import { getLevelsOfChat, getShownFilterOfChat } from './chat'
import { ChatView } from './chat-view'

export const chatDialogOptions: DialogOptions = {
  size: 'medium',
  isForm: false,
  maxHeightInDropdownMode: null,
  dialogClassNames: ['tavrik-ui-dialog--full-height'],
  title: () => text('CHAT'),
}

/**
 * At least a list or a workspace has to be given. An entry only narrows down a list: given alone,
 * it counts as a place that is gone.
 */
export interface ChatDialogPlace {
  list?: List | null | undefined
  listEntry?: ListEntry | null | undefined
  workspace?: Workspace | null | undefined
}

/** Loads the place, then shows its chat. A place that is gone says so. */
export function drawChatOf(
  scope: Scope,
  $dialog: Pick<DialogHandle<null>, 'cancel'>,
  find: () => Promise<ChatDialogPlace>,
) {
  const place = load(scope, async () => {
    const found = await find()
    // This runs inside the loader, so the error becomes the failed state of `place`, and neither
    // the chat lookup nor the observables below are reached.
    if (!found.list && !found.workspace) throw new TavrikError('NOT_FOUND')
    const place = { listId: found.list?.id, listEntryUuid: found.listEntry?.uuid, workspaceId: found.workspace?.id }
    // The ids of `place` are spread after what the service found, so they win over its own, and a
    // chat that is not found still yields an object with the ids the two helpers below are given.
    const chat = { ...scope.service('ChatService').findChat(place), ...place, workspace: found.workspace ?? undefined }
    // These observables are made once per load and nothing here sets them again, so the dialog
    // keeps the place that `find` returned at that moment.
    return {
      list$: ObservableValue(found.list),
      listEntry$: ObservableValue(found.listEntry),
      workspace$: ObservableValue(found.workspace),
      createdIn$: ObservableValue(getLevelsOfChat(chat)),
      activitiesFilter$: ObservableValue(getShownFilterOfChat(chat)),
    }
  })
  const meetings = scope.service('TavrikMeetingService')
  /** The window of a meeting lies below dialogs. */
  const uncover = () => void $dialog.cancel()
  function drawMeeting(list: List | null | undefined, workspace: Workspace | null | undefined) {
    // Without a running meeting there is no notice at all. Joining one closes this dialog through
    // `uncover`, as the window would otherwise stay hidden behind it.
    if (!meetings.findMeetingOf({ listId: list?.id, workspaceId: workspace?.id })) return null
    return (
      <Notice icon="video" action={<MeetingButton list={list} workspace={workspace} size="s" onJoined={uncover} />}>
        {text('CHATS.MEETING_STARTED')}
      </Notice>
    )
  }
  const { getListName, getWorkspaceName } = scope.service('SharedAppLogic')
  /** The chat of an entry is opened beside it, the others also from the inbox. */
  function nameChat(): string | undefined {
    // Reading the state while drawing lets the title follow the load. While loading, after a
    // failure and for an entry the header gets no title from here. A workspace goes before a list.
    const state = place.state$.getValue()
    if (state.at !== 'loaded') return undefined
    const { list$, listEntry$, workspace$ } = state.value
    const workspace = workspace$.getValue()
    if (workspace) return getWorkspaceName(workspace)
    return listEntry$.getValue() ? undefined : getListName(list$.getValue())
  }
  return () => (
    <>
      <DialogHeader title={nameChat()} />
      <div class="tavrik-chat-dialog__content">
        <Loaded of={place}>
          {found => (
            <>
              {!peek(found.listEntry$) && drawMeeting(peek(found.list$), peek(found.workspace$))}
              <ChatView {...found} />
            </>
          )}
        </Loaded>
      </div>
    </>
  )
}

/**
 * Takes an observable that may be absent: without one the result is undefined, otherwise its
 * current value.
 */
export const present = <T,>(value$: Observable<T> | undefined): T | undefined => value$ && peek(value$)
