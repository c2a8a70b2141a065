/**
 * `ChatService`: the chats of the user, and everything that is done with a chat. Every screen that shows chats reads
 * its observables and calls its operations; nobody else keeps a list of chats.
 */
import { uniq } from 'es-toolkit'
import { isCancel, type Needs, type Observable, peek, Scope, type StateTarget, text, trimFoundUrl } from '#client/core'
import { describeError } from '#client/shell'
import { colorOfPerson } from '#client/ui'
import type { Enrichment } from '#contract/activities'
import type { ListEntry } from '#contract/entries'
import type { List, Workspace } from '#contract/lists'
import type { User } from '#contract/users'
import { enrichmentTypes } from '#shared/constants/data-model/activities'
import { TavrikError } from '#shared/errors/errors'
import { isWorkspacePrivateChat } from '#shared/lists/resource-types'
import { type ChatSettingsChange, chatUuidOf } from '#shared/settings/chat-settings'
import { type ChatSettings, getDefaultChatSettings } from '#shared/settings/settings'
import { createUUID } from '#shared/utils/random'
import {
  type Chat,
  type ChatPlace,
  getActivityFilterParams,
  getChatLiveActionKey,
  getChatTimestamp,
  isPrivateChat,
} from './chat'
import { keepChats } from './chat-records'
import { makeChatTexts } from './chat-texts'
import { makeCreateComment } from './create-comment'
import { followLiveActions, getLiveActionStringForChat } from './live-actions'
import {
  buildNewNotificationsFilter,
  countPerChat,
  isChatHidden,
  isChatMarkedAsUnread,
  isChatMuted,
  isChatMutedOrHidden,
  placeOfChat,
} from './read-state'

export type ChatService = ReturnType<typeof makeChatService>

declare module '#client/core' {
  interface Services {
    ChatService: ChatService
  }
}

/**
 * The names type what makeChatService is given, so a service has to be listed here before it can
 * be taken from needed. Those fetched through the Injector at call time are not listed.
 */
export const chatServiceNeeds = [
  'TavrikStore',
  'AuthenticationService',
  'UserAccessService',
  'WorkspacesAndListsLiveCache',
  'SelectedOrganizationService',
  'ApplicationEventBus',
  'SharedAppLogic',
  'FormatService',
  'TavrikUrlService',
  'HttpService',
  'ToastService',
  'NotificationService',
  'TavrikSharedActivityFormatter',
  'Injector',
] as const

const now = () => new Date().toISOString()

export function makeChatService(needed: Needs<(typeof chatServiceNeeds)[number]>) {
  const {
    TavrikStore,
    AuthenticationService,
    WorkspacesAndListsLiveCache,
    TavrikUrlService,
    Injector: injector,
  } = needed
  const scope = new Scope('ChatService')
  const records = keepChats(scope, needed)
  const { chats$, findChat } = records
  const texts = makeChatTexts(needed)
  const { minimalNewNotifications$, markNewAsRead } = needed.NotificationService
  const notificationCountsPerChat$ = scope.DistinctObservableValue(() =>
    countPerChat(chats$.getValue(), minimalNewNotifications$.getValue()),
  )
  // Private chats and chats with an error stay, whatever organization is selected. Any other needs
  // its workspace among those of the organization, and the list's workspaceId goes before the
  // chat's own.
  const chatsForSelectedOrganization$: Observable<readonly Chat[]> = scope.ComputedObservableValue(() => {
    const workspaces = needed.SelectedOrganizationService.workspacesById$.getValue()
    return chats$
      .getValue()
      .filter(
        chat => isPrivateChat(chat) || chat.error || workspaces[(chat.list?.workspaceId ?? chat.workspaceId) as number],
      )
  })
  // Counts chats, not notifications, and leaves out hidden ones. One chat with nonMuted 5, one
  // marked as unread and one hidden with nonMuted 2 give 2.
  const numberOfChatsWithNotifications$ = scope.ComputedObservableValue(() => {
    const counts = notificationCountsPerChat$.getValue()
    return chatsForSelectedOrganization$
      .getValue()
      .filter(chat => !isChatHidden(chat) && (isChatMarkedAsUnread(chat) || counts[chat.uuid]?.nonMuted)).length
  })
  // Holds colours only for people who have the last activity in some chat; for others the lookup
  // gives undefined. Where a person is last in several chats, the later chat in the list decides.
  const userColors$ = scope.ComputedObservableValue(
    (): Readonly<Record<number, string | undefined>> =>
      Object.fromEntries(
        chats$
          .getValue()
          .flatMap(({ lastActivity: last }) =>
            last?.userId ? [[last.userId, colorOfPerson(last.userDisplayname ?? '')]] : [],
          ),
      ),
  )

  const getChat = (uuid: string) => peek(chats$).find(chat => chat.uuid === uuid)

  const changeSettings = (change: ChatSettingsChange) => AuthenticationService.updateUserSettings({ chats: [change] })
  /** With its place, so that the record can be made where there is none. */
  const modifyChat = async (uuid: string, changes: Partial<ChatSettings>): Promise<void> => {
    // An unknown uuid changes nothing and raises no error, unlike in markChatAsRead.
    const chat = getChat(uuid)
    // The changes are spread last so that they win, and an existing created_at is kept; only a
    // chat without one gets the present time.
    if (chat) await changeSettings({ uuid, ...placeOfChat(chat), created_at: chat.created_at ?? now(), ...changes })
  }
  // Turns a flag into a time or null: setChatIsMuted with muted true writes the present time to
  // muted_at, with false it writes null. The key names the flag in the caller's argument.
  const marks =
    (name: 'hidden_at' | 'muted_at' | 'pinned_at', key: string) =>
    (given: Record<string, unknown> & { uuid: string }) =>
      modifyChat(given.uuid, { [name]: given[key] ? now() : null })
  // Takes whichever of visible and muted is given. With ?? a visible of false counts as given and
  // is written as false.
  const switches =
    (
      name:
        | 'areEntryCommentsVisible'
        | 'areEntryActivitiesVisible'
        | 'areEntryCommentsMuted'
        | 'areEntryActivitiesMuted',
    ) =>
    ({ uuid, ...value }: { uuid: string; visible?: boolean; muted?: boolean }) =>
      modifyChat(uuid, { [name]: Boolean(value.visible ?? value.muted) })

  // Looks up to 50 times, with a pause of 100 ms after each miss, so it gives up after some five
  // seconds plus the time spent waiting for builds.
  async function whenThere(place: ChatPlace): Promise<Chat> {
    // The place may have come with this very answer, and its build not have begun.
    for (let attempt = 0; attempt < 50; attempt++) {
      const chat = findChat(place)
      if (chat) return chat
      // A failed build is ignored here, since a later one may still bring the chat.
      await records.whenBuilt().catch(() => {})
      await new Promise(resolve => setTimeout(resolve, 100))
    }
    throw new Error('Could not find a chat for the ensured workspace.')
  }

  async function ensureChat(place: ChatPlace): Promise<Chat> {
    // Before the first load findChat could miss a chat that exists, and a record would be written
    // for an entry that already has one.
    await records.initialLoad
    const known = findChat(place)
    if (known) return known
    const { listId, listEntryUuid } = place
    // Only the chat of an entry needs a record to be written. For a list or a workspace nothing is
    // created, and the call just waits for the chat to turn up.
    if (listId && listEntryUuid) {
      const named = { listId, listEntryUuid }
      await changeSettings({ uuid: chatUuidOf(named), ...named, ...getDefaultChatSettings(), created_at: now() })
    }
    return whenThere(place)
  }

  const getPrivateChatUser = (workspace: Workspace) => needed.SharedAppLogic.getPrivateChatUser(workspace)

  /** Whoever asks again while the answer is on its way gets the same one. */
  function once<Key, T>(run: (key: Key) => Promise<T>): (key: Key, given?: () => Promise<T>) => Promise<T> {
    // Holds only runs that are under way. Each goes out when it settles, even by failing, so the
    // next call starts afresh.
    const pending = new Map<Key, Promise<T>>()
    return (key, given = () => run(key)) => {
      // The callback of finally runs only after the present code is done, so the deletion cannot
      // come before the set in the next line.
      const running = pending.get(key) ?? given().finally(() => pending.delete(key))
      pending.set(key, running)
      return running
    }
  }
  const ensurePrivateChatWith = once(async (userId: number): Promise<Chat> => {
    await records.initialLoad
    // An existing private chat with that person is used first; a new one is requested only where
    // there is none.
    const known = (await WorkspacesAndListsLiveCache.getWorkspacesWithLists()).find(
      workspace => isWorkspacePrivateChat(workspace) && getPrivateChatUser(workspace)?.id === userId,
    )
    const workspace =
      known ??
      (await TavrikStore.dispatch(TavrikStore.workspaces().ensurePrivateChat({ targetUserId: userId }), {
        waitForServerResponse: true,
        manualErrorHandling: true,
        addToUndoStack: false,
      }))
    return whenThere({ workspaceId: workspace.id })
  })
  // Only the id is handed on: the Map in once compares objects by identity, so two User objects of
  // one person would not share a run.
  const ensurePrivateChat = ({ id }: Pick<User, 'id'>) => ensurePrivateChatWith(id)

  const openChatForWorkspace = ({ shortId: workspaceShortId }: Pick<Workspace, 'shortId'>) =>
    TavrikUrlService.goToWorkspaceState({ workspaceShortId, openChat: true })
  async function openChatForListEntry({ listId, shortId, uuid }: ListEntry): Promise<unknown> {
    const list = await WorkspacesAndListsLiveCache.getList({ id: listId })
    return TavrikUrlService.goToEntryState({ listShortId: list.shortId, entryAllId: shortId ?? uuid })
  }
  // The work comes with each call as the second argument, so the function given here does nothing.
  const invite = once<string, void>(async () => {})
  // The key is in lower case, so the same address in another spelling joins the run on its way;
  // the request itself carries the address as written.
  const inviteUserToPrivateChat = ({ name, email }: { name: string; email: string }): Promise<void> =>
    invite(email.toLowerCase(), async () => {
      const workspace = await needed.HttpService.ask('POST users/me/chats/invite', { name, email })
      await openChatForWorkspace(workspace)
    })

  function getChatState(chat: Chat): StateTarget {
    const { list, listEntry, workspace } = chat
    // Goes from the narrowest place to the widest: the chat of an entry has a list too, and tested
    // after the list it would lead to the list.
    if (list && listEntry)
      return TavrikUrlService.getEntryState({
        listShortId: list.shortId,
        entryAllId: listEntry.shortId ?? listEntry.uuid,
      })
    if (list) return TavrikUrlService.getListState({ listShortId: list.shortId, openChat: true })
    if (workspace) return TavrikUrlService.getWorkspaceState({ workspaceShortId: workspace.shortId, openChat: true })
    throw new Error('getChatState: Unexpected format of chat object.')
  }

  async function markChatAsRead({ uuid }: { uuid: string }): Promise<null> {
    const chat = getChat(uuid)
    if (!chat) throw new TavrikError('NOT_FOUND', 'Chat not found.')
    // Both kinds of unread are cleared side by side, and each is skipped where there is nothing to
    // clear. With a total of 0 and a mark, only the settings are changed.
    await Promise.all([
      peek(notificationCountsPerChat$)[uuid]?.total && markNewAsRead(buildNewNotificationsFilter(chat)),
      chat.marked_as_unread_at && modifyChat(uuid, { marked_as_unread_at: null }),
    ])
    return null
  }

  function parseEntryUrl(url: string): { listShortId: string; entryAllId: string } | undefined {
    // An address outside the app, or one that leads to something other than an entry, ends as
    // undefined.
    const state = TavrikUrlService.isInAppUrl(url) ? TavrikUrlService.getStateFromUrl({ url }) : null
    const { listShortId, entryAllId } = (state?.params ?? {}) as Record<string, string | undefined>
    return listShortId && entryAllId ? { listShortId, entryAllId } : undefined
  }
  // With the g flag match gives every hit and starts from the beginning each time, so the one
  // pattern can be shared between calls.
  const addressPattern = new RegExp(TavrikUrlService.getURLRegExpString({ httpOnly: true }), 'gi')

  return {
    ...texts,
    chats$,
    chatsForSelectedOrganization$,
    loading$: records.loading$,
    initialLoad: records.initialLoad,
    notificationCountsPerChat$,
    numberOfChatsForSelectedOrganizationWithNotifications$: numberOfChatsWithNotifications$,
    liveActionsPerChat$: followLiveActions(needed),
    userColors$,

    init: records.init,
    findChat,
    getChatForWorkspace: ({ id }: Workspace) => findChat({ workspaceId: id }),
    getChatForList: ({ id }: List) => findChat({ listId: id }),
    getChatForListEntry: ({ listId, uuid }: ListEntry) => findChat({ listId, listEntryUuid: uuid }),
    ensureChat,
    getChatState,
    createComment: makeCreateComment(needed),

    ensurePrivateChat,
    getPrivateChatUser,
    inviteUserToPrivateChat,
    openChatForWorkspace,
    openChatForListEntry,
    async ensureAndOpenPrivateChat(user: Pick<User, 'id'>): Promise<unknown> {
      const { workspace } = await ensurePrivateChat(user)
      return workspace && openChatForWorkspace(workspace)
    },

    buildNewNotificationsFilter,
    getNewNotificationsCountForChat: ({ uuid }: { uuid: string }) =>
      notificationCountsPerChat$.getValue()[uuid]?.total ?? 0,
    /** A chat that the user has just marked as unread stays so until they come back to it. */
    canChatBeMarkedAsRead: ({ uuid }: { uuid: string }): boolean => Boolean(getChat(uuid)),
    markChatAsRead,
    markChatAsUnread: ({ uuid }: { uuid: string }) => modifyChat(uuid, { marked_as_unread_at: now() }),
    isChatMarkedAsUnread,
    isChatHidden,
    isChatMuted,
    isChatMutedOrHidden,
    setChatIsHidden: marks('hidden_at', 'hidden') as (given: { uuid: string; hidden: boolean }) => Promise<void>,
    setChatIsMuted: marks('muted_at', 'muted') as (given: { uuid: string; muted: boolean }) => Promise<void>,
    setChatIsPinned: marks('pinned_at', 'pinned') as (given: { uuid: string; pinned: boolean }) => Promise<void>,
    areEntryCommentsVisibleInChat: (chat?: Chat) => Boolean(chat?.areEntryCommentsVisible),
    areEntryActivitiesVisibleInChat: (chat?: Chat) => Boolean(chat?.areEntryActivitiesVisible),
    areEntryCommentsMutedInChat: (chat?: Chat) => Boolean(chat?.areEntryCommentsMuted),
    areEntryActivitiesMutedInChat: (chat?: Chat) => Boolean(chat?.areEntryActivitiesMuted),
    setEntryCommentsVisibleInChat: switches('areEntryCommentsVisible'),
    setEntryActivitiesVisibleInChat: switches('areEntryActivitiesVisible'),
    setEntryCommentsMutedInChat: switches('areEntryCommentsMuted'),
    setEntryActivitiesMutedInChat: switches('areEntryActivitiesMuted'),
    /** Only its record goes: what was said stays with the entry. */
    deleteEntryChat: async ({ uuid }: { uuid: string }): Promise<void> => {
      // Chats of lists and workspaces are left untouched, as is an unknown uuid.
      if (getChat(uuid)?.listEntryUuid) await changeSettings({ uuid, isRemoved: true })
    },

    getChatLiveActionKey,
    getLiveActionStringForChat,
    getActivityFilterParams,
    getChatTimestamp,

    parseEntryUrl,
    // Without hits match gives null, hence the empty array. An address written twice gives one
    // enrichment, as uniq runs before the uuids are made.
    parseLinkEnrichmentsFromText: (written: string): (Enrichment & { uuid: string })[] =>
      uniq((written.match(addressPattern) ?? []).map(trimFoundUrl)).map(url => ({
        uuid: createUUID(),
        type: enrichmentTypes.LINK,
        data: { url: TavrikUrlService.normalizeUrl(url) },
      })),

    /** For chats that are opened behind the user's back, such as from a dialog that has closed. */
    tellFailure(error: unknown, title = text('CHATS.NOT_OPENED')): void {
      // What was cancelled stays silent; everything else is turned into a TavrikError and
      // described in a toast.
      if (!isCancel(error)) needed.ToastService.error(title, { message: describeError(TavrikError.from(error)) })
    },

    openChatDetailsDialog(chat: Chat): Promise<unknown> | null {
      const { list, listEntry, workspace } = chat
      const dialogs = injector.get('TavrikUiDialogService')
      // As in getChatState, the entry is tried before the list and the list before the workspace.
      // With none of them the result is null.
      if (list && listEntry)
        return injector.get('EntryService').openEntryModal({ list, listEntry, reloadListEntry: true })
      if (list?.id) return dialogs.createDialog('ListDialog', { listId: list.id }, { useAsMaster: true }).open()
      return workspace ? dialogs.createDialog('WorkspaceDialog', { workspace }, { useAsMaster: true }).open() : null
    },
  }
}
