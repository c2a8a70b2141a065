import './chat-list.css'

import { carryOut, ifRefused, ObservableValue, peek, text } from '#client/core'
import {
  Avatar,
  Button,
  DialogContent,
  DialogHeader,
  defineDialog,
  Empty,
  faceOf,
  holdTypingForNextField,
  ListRow,
  ListSection,
  Loaded,
  load,
  Notice,
  openUnderNotice,
  partialResult,
  SearchField,
} from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'

const usersAtFirst = 20
const searchDelayMs = 200

/** Begins a chat with a person, about an entry, in a new group, or with somebody who is not here yet. */
export const StartNewChatDialog = defineDialog<{ organizationId?: number }>(
  'StartNewChatDialog',
  { size: 'small', isForm: false, title: () => text('NEW_CHAT') },
  ({ organizationId$ }, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const service = scope.service('ChatService')
    const open = scope.service('OpenChatService')
    const dialogs = scope.service('TavrikUiDialogService')
    const { isSupported$ } = scope.service('TavrikMeetingService')
    const { listsById$ } = scope.service('WorkspacesAndListsLiveCache')
    const query$ = ObservableValue('')
    const late$ = scope.DebouncedObservableValue(query$, searchDelayMs)
    const isWhole$ = ObservableValue(false)
    const ownId = scope.service('AuthenticationService').getCurrentUserId()

    /** Without people or entries where their search got lost: what the other one found stays in sight. */
    let held: { query: string; users?: readonly User[]; entries?: readonly ListEntry[] } = { query: '' }
    const found = load(scope, [late$], async given => {
      const query = given.trim()
      const related = { includeRelatedLists: false, includeRelatedWorkspaces: false, includeRelatedListElements: false }
      const none = { listEntries: [], missingListIds: [] }
      const searchEntries = () => store.globalEntries().search({ query, ...related })
      const answers = await Promise.allSettled([
        query ? store.users().search({ query, includeSelf: true }) : store.users().loadAllCollaborators(),
        query ? searchEntries().catch(ifRefused(none)) : none,
      ])
      const [people, tasks] = answers
      const before = held.query === query ? held : undefined
      const ofOthers = (users: readonly User[]) => users.filter(({ id }) => id !== ownId)
      const users = people.status === 'fulfilled' ? ofOthers(people.value as readonly User[]) : before?.users
      const entries = tasks.status === 'fulfilled' ? (tasks.value.listEntries as readonly ListEntry[]) : before?.entries
      held = { query, users, entries }
      const lost = answers.flatMap(answer =>
        answer.status === 'rejected' ? { error: TavrikError.from(answer.reason) } : [],
      )
      const missingListIds = (tasks.status === 'fulfilled' && tasks.value.missingListIds) || []
      const error = new TavrikError('NOT_AVAILABLE_OFFLINE')
      const missing = [...lost, ...missingListIds.map(listId => ({ listId, error }))]
      if (missing[0] && !users?.length && !entries?.length) throw missing[0].error
      const retry = () => void found.reload()
      return partialResult({ ...held, isPart: lost.length > 0 }, { missing, retry })
    })
    scope.own(store.users().onReloadNeeded(found.reload))

    let letTypingGo: (() => void) | undefined
    /** The chat opens as soon as it is there; what goes wrong is told then. */
    function begin(opening: Promise<unknown>): void {
      opening.catch(service.tellFailure)
      // Whoever has chosen a person goes on with the first words to them, and the chat may still be on its way.
      letTypingGo ??= holdTypingForNextField()
      void $dialog.finish(null)
    }
    /** What Enter was pressed for: that may be before anything was found. */
    let awaited: string | undefined
    /** What it found nothing for. Words behind that were meant for the chat, and whoever they happen to find is not. */
    let inVain: string | undefined
    function beginWithFirst(): void {
      if (!awaited) return
      const state = peek(found.state$)
      const isStillAsked = awaited === peek(query$).trim()
      const answer = isStillAsked && state.at === 'loaded' ? openUnderNotice(state.value) : undefined
      if (isStillAsked && (state.at === 'loading' || (answer && answer.query !== awaited))) return
      const [user] = answer?.users ?? []
      // Until people were searched, nobody knows whether one of them was meant.
      const [entry] = (answer?.users && answer.entries) ?? []
      // What could not be searched is searched again by itself.
      if (!isStillAsked || user || (answer?.users && answer.entries)) awaited = undefined
      if (user) begin(open.ensureAndOpenPrivateChat(user))
      else if (entry) begin(open.openChatForListEntry(entry))
      else {
        if (isStillAsked) inVain = peek(query$).trim()
        letTypingGo?.()
        letTypingGo = undefined
      }
    }
    scope.own(found.state$.onChange(beginWithFirst))
    function press({ key, isComposing, target }: KeyboardEvent): void {
      if (key !== 'Enter' || isComposing) return
      const query = peek(query$).trim()
      if (inVain && query !== inVain && query.startsWith(inVain)) {
        // Who presses it once more has seen what it chooses.
        inVain = query
        return
      }
      awaited = query
      // The search still has the focus, and would take what is meant for the chat.
      if (awaited) letTypingGo ??= holdTypingForNextField('', target as Element)
      beginWithFirst()
    }
    const goOn = (name: 'CreateGroupChatDialog' | 'CreateMeetingDialog' | 'InviteToChatDialog') =>
      carryOut(
        dialogs
          .createDialog(name, { organizationId: peek(organizationId$) } as never, {
            containerKey: $dialog.containerKey,
          })
          .open(),
      )

    return () => (
      <>
        <DialogHeader />
        <DialogContent>
          <search class="tavrik-people-search" onKeyDown={press}>
            <SearchField value$={query$} autofocus placeholder={text('CHATS.SEARCH_PEOPLE')} />
          </search>
          {!query$.getValue().trim() && (
            <ListSection>
              <ListRow
                icon="users"
                title={text('CHATS.NEW_GROUP')}
                opens="page"
                onPress={() => goOn('CreateGroupChatDialog')}
              />
              {isSupported$.getValue() && (
                <ListRow
                  icon="video"
                  title={text('CREATE_MEETING')}
                  opens="page"
                  onPress={() => goOn('CreateMeetingDialog')}
                />
              )}
              <ListRow
                icon="mail"
                title={text('CHATS.INVITE')}
                opens="page"
                onPress={() => goOn('InviteToChatDialog')}
              />
            </ListSection>
          )}
          <Loaded of={found}>
            {({ users = [], entries = [], isPart }) =>
              users.length + entries.length === 0 ? (
                <Empty icon="search" title={text('CHATS.NOTHING_FOUND')} />
              ) : (
                <>
                  {isPart && (
                    <Notice
                      kind="error"
                      action={
                        <Button size="s" onPress={found.reload}>
                          {text('UI.LOADED.TRY_AGAIN')}
                        </Button>
                      }
                    >
                      {text('UI.LOADED.FAILED.TITLE')}
                    </Notice>
                  )}
                  <ListSection header={users.length ? text('CHATS.PEOPLE') : undefined}>
                    {users.slice(0, isWhole$.getValue() ? undefined : usersAtFirst).map(user => (
                      <ListRow
                        key={user.id}
                        left={<Avatar {...faceOf(user)} size="l" isDecoration />}
                        title={<span dir="auto">{user.fullname}</span>}
                        onPress={() => begin(open.ensureAndOpenPrivateChat(user))}
                      />
                    ))}
                    {users.length > usersAtFirst && !isWhole$.getValue() && (
                      <Button kind="quiet" onPress={() => isWhole$.setValue(true)}>
                        {text('CHATS.SHOW_MORE')}
                      </Button>
                    )}
                  </ListSection>
                  {entries.length > 0 && (
                    <ListSection header={text('CHATS.ENTRIES')}>
                      {entries.map(entry => (
                        <ListRow
                          key={entry.uuid}
                          icon="circle-check"
                          title={<span dir="auto">{entry.displayString || text('LIST_ENTRIES.UNTITLED_ENTRY')}</span>}
                          subTitle={listsById$.getValue()[entry.listId]?.name}
                          onPress={() => begin(open.openChatForListEntry(entry))}
                        />
                      ))}
                    </ListSection>
                  )}
                </>
              )
            }
          </Loaded>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    StartNewChatDialog: typeof StartNewChatDialog
  }
}
