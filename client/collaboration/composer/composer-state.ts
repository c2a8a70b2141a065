/**
 * `ChatInputLogic`: the next message of one chat or feed, as it is being written. Each call makes a state of its own.
 * The composer edits it, and whoever shows the composer makes it and hears what was sent.
 */
import { type Needs, type Observable, ObservableValue, peek, type Stop } from '#client/core'
import type { AudioRecorder } from '#client/ui'
import type { Activity, Enrichment } from '#contract/activities'
import type { ListEntry } from '#contract/entries'
import type { List, Workspace } from '#contract/lists'
import { type ActivityMode, activityModes } from '#shared/constants/data-model/activities'
import { ChangeCallbackMixin } from '#shared/utils/callbacks'

/** What goes with the next message. Each has a `uuid` of its own; a picked file lies in `fileBlob`. */
export interface PendingEnrichment extends Enrichment {
  uuid: string
  /** Of an entry: for its card. */
  listEntry?: ListEntry
}

export interface ComposerPlace {
  listEntry$?: Observable<ListEntry | null | undefined>
  list$?: Observable<List | null | undefined>
  workspace$?: Observable<Workspace | null | undefined>
}

export interface ComposerState extends Required<ComposerPlace> {
  message$: ObservableValue<string>
  enrichments$: ObservableValue<readonly PendingEnrichment[]>
  replyTo$: ObservableValue<Activity | null>
  audioRecorder$: ObservableValue<AudioRecorder | null>
  /** True at first. Nothing is sent until whoever shows the composer sets it to false. */
  disabled$: ObservableValue<boolean>
  modus: ActivityMode
  /** For what is stored for this chat: `getUniqueKey('scroll-top')`. */
  getUniqueKey(postfix: string): string
  /** Hears of each comment that was sent, or waits to be. */
  onCommentCreated(callback: (comment: Activity) => void): Stop
  /** Sends the message and clears it. Nothing where there is nothing to send, or nowhere to send it. */
  create(): Promise<Activity> | undefined
}

export type ChatInputLogic = (place?: ComposerPlace) => ComposerState

declare module '#client/core' {
  interface Services {
    ChatInputLogic: ChatInputLogic
  }
}

const nowhere = () => ObservableValue<null>(null)

export const makeChatInputLogic =
  ({ ChatService }: Needs<'ChatService'>): ChatInputLogic =>
  ({ listEntry$ = nowhere(), list$ = nowhere(), workspace$ = nowhere() } = {}) => {
    const message$ = ObservableValue('')
    const enrichments$ = ObservableValue<readonly PendingEnrichment[]>([])
    const replyTo$ = ObservableValue<Activity | null>(null)
    const disabled$ = ObservableValue(true)
    const { triggerChange, onChange } = ChangeCallbackMixin<Activity>()
    const entry = peek(listEntry$)
    const list = peek(list$)
    const workspace = peek(workspace$)
    /** What is written where an entry was goes along when it moves: nobody would read it there. */
    const makePrefix = () => {
      const { uuid, listId } = peek(listEntry$)?.movedTo ?? { uuid: entry?.uuid, listId: list?.id }
      return [
        'tavrik-chat',
        ...(workspace ? ['workspace', workspace.id] : []),
        ...(list ? ['list', listId] : []),
        ...(entry ? ['list-entry', uuid] : []),
      ].join('--')
    }

    function create(): Promise<Activity> | undefined {
      if (peek(disabled$)) return undefined
      const message = peek(message$)
      const enrichments = peek(enrichments$)
      const replyTo = peek(replyTo$)
      const sent = ChatService.createComment({
        // A finger that looks for "Send" often finds Enter first.
        message: message.trim(),
        enrichments,
        parentUUID: replyTo?.uuid ?? null,
        listId: peek(list$)?.id ?? peek(listEntry$)?.listId,
        listEntryUuid: peek(listEntry$)?.uuid,
        workspaceId: peek(workspace$)?.id,
      })
      // Where nothing can be sent, what was written stays.
      if (!sent) return undefined
      fill('', [], null)
      return sent.then(
        comment => {
          triggerChange(comment)
          return comment
        },
        error => {
          // It is kept nowhere, so who wrote it gets it back, before what was written since.
          const texts = [message, peek(message$)].filter(Boolean)
          fill(texts.join('\n'), [...enrichments, ...peek(enrichments$)], peek(replyTo$) ?? replyTo)
          throw error
        },
      )
    }
    function fill(message: string, enrichments: readonly PendingEnrichment[], replyTo: Activity | null): void {
      message$.setValue(message)
      enrichments$.setValue(enrichments)
      replyTo$.setValue(replyTo)
    }

    return {
      message$,
      enrichments$,
      replyTo$,
      audioRecorder$: ObservableValue<AudioRecorder | null>(null),
      disabled$,
      listEntry$,
      list$,
      workspace$,
      modus: modeOf(entry, list, workspace),
      getUniqueKey: postfix => `${makePrefix()}--${postfix}`,
      onCommentCreated: onChange,
      create,
    }
  }

/** Its author may change or delete a comment while somebody answers it: then it is quoted as it is by now. */
export const followAnswered = (records$: Observable<readonly Activity[]>, { replyTo$ }: ComposerState): Stop =>
  records$.onChange(records => {
    const answered = peek(replyTo$)
    const present = answered && records.find(({ uuid }) => uuid === answered.uuid)
    if (present && present !== answered) replyTo$.setValue(present)
  })

function modeOf(entry: unknown, list: unknown, workspace: unknown): ActivityMode {
  if (entry) return activityModes.LIST_ENTRY
  if (list) return activityModes.LIST
  return workspace ? activityModes.WORKSPACE : activityModes.USER
}
