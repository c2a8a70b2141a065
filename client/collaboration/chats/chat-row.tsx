/** One message of a chat with what others did with it. */
import {
  carryOut,
  component,
  directive,
  getEnrichmentSummaryDisplayString,
  longClick,
  type Observable,
  peek,
  tavrikIsOnMobile,
  text,
} from '#client/core'
import {
  Button,
  classes,
  colorOfPerson,
  DialogToggle,
  findDialog,
  Icon,
  MenuDialog,
  type MenuItems,
  tip,
} from '#client/ui'
import type { Activity } from '#contract/activities'
import { writtenAt } from '#shared/activities/feed'
import { activityTypes, enrichmentTypes } from '#shared/constants/data-model/activities'
import { Sentence, strong } from '../activities/sentence'
import { makeCommentActions } from '../feed/comment-actions'
import { CommentText } from '../feed/comment-text'
import { NotSent } from '../feed/unsent'
import type { ChatContext } from './chat-context'
import { ChatEnrichment } from './chat-enrichment'
import { modeOf } from './chat-texts'
import { commentAccessor } from './comment-accessor'
import { getDeliveryState, getGroupedReactions, type MessageRow } from './message-rules'

interface ChatRowProps {
  row$: Observable<MessageRow>
  context: ChatContext
}

const stateIcons = { waiting: 'clock', created: 'check', delivered: 'checks', read: 'checks' } as const
const stateTexts = {
  waiting: 'CHATS.STATE_WAITING',
  created: 'CHATS.STATE_SENT',
  delivered: 'CHATS.STATE_DELIVERED',
  read: 'CHATS.STATE_READ',
} as const
const isEmoji = /^(?:\p{Extended_Pictographic}|\p{Emoji_Modifier}|\p{Regional_Indicator}|[\u200d\ufe0f\u20e3\s])+$/u
/** Larger drawings are for a few of them. */
const maxEmojiMessageLength = 24

export const isEmojiMessage = ({ message, enrichments }: Activity): boolean =>
  Boolean(message?.trim()) &&
  (message as string).length <= maxEmojiMessageLength &&
  !enrichments?.length &&
  isEmoji.test(message as string)

/** Who reads how far their message has come. */
const MessageState = component<{ activity: Activity }>('tavrikChatMessageState', ({ activity$ }) => () => {
  const state = getDeliveryState(activity$.getValue())
  return (
    <span
      class={`tavrik-chat-message-state tavrik-chat-message-state--${state}`}
      role="img"
      aria-label={text(stateTexts[state])}
      {...tip(text(stateTexts[state]))}
    >
      <Icon name={stateIcons[state]} />
    </span>
  )
})

export const ChatMessage = component<ChatRowProps>('tavrikChatMessage', ({ row$, context$ }, scope) => {
  const context = peek(context$)
  const { state, messages, place } = context
  const store = scope.service('TavrikStore')
  const format = scope.service('FormatService')
  const ChatService = scope.service('ChatService')
  const dialogs = scope.service('TavrikUiDialogService')
  const activity$ = scope.ComputedObservableValue(() => row$.getValue().activity)
  const failed$ = scope.ComputedObservableValue(() => messages.failedActions$.getValue()[row$.getValue().key])
  const actions = makeCommentActions(scope, activity$, {
    modus: modeOf(place),
    reply: activity => state.replyTo$.setValue(activity),
  })

  function toggleReaction(emoji: string): void {
    const activity = peek(activity$)
    const groups = getGroupedReactions(activity, context.currentUserId)
    const isMine = groups.some(group => group.emoji === emoji && group.currentUserReacted)
    if (!isMine && activity.userId === context.currentUserId) return
    const accessor = commentAccessor(store, activity)
    void store.dispatch(isMine ? accessor.deprecateReaction({ emoji }) : accessor.addReaction({ emoji }))
  }
  let lineElement: HTMLElement | undefined
  const noteLine = (element: HTMLElement) => {
    lineElement = element
    return undefined
  }
  function openMenu(): void {
    // Where the finger is lifted, the menu's last item may lie by then.
    const end = scope.listen(window, 'touchend', swallow, { capture: true, passive: false })
    function swallow(event: Event): void {
      event.preventDefault()
      end()
    }
    carryOut(dialogs.createDialog(MenuDialog, { items }, { toggleElement: lineElement ?? null }).open())
  }
  /** What was written further down opens there. Links, and a text that is being selected or edited, stay themselves. */
  const opensPlace = directive((element: HTMLElement) =>
    scope.listen(element, 'click', ({ target }) => {
      const isControl = (target as Element).closest('a, button, [contenteditable]')
      if (peek(row$).isNested && !isControl && getSelection()?.isCollapsed !== false)
        context.openPlaceOf(peek(activity$))
    }),
  )
  const line = directive(noteLine, longClick(scope, openMenu, { only: 'mobile' }))
  const react = () =>
    void dialogs
      .createDialog('TavrikEmojiPicker', {}, { toggleElement: lineElement ?? null })
      .open()
      .then(toggleReaction, () => {})

  const isStored = (activity: Activity) => activity.id !== undefined && !activity.deprecated_at
  const items = (): MenuItems => {
    const activity = activity$.getValue()
    const tasks = context.convertCommentToTaskLogic
    const voice = activity.enrichments?.find(
      ({ type, file }) => type === enrichmentTypes.FILE && file?.mimetype?.startsWith('audio/'),
    )
    return [
      isStored(activity) &&
        actions.canReply() &&
        activity.userId !== context.currentUserId && { title: text('CHATS.REACT'), icon: 'mood-smile', onPress: react },
      ...actions.itemsWith([
        row$.getValue().isNested && {
          title: activity.listEntryUUID ? text('CHATS.OPEN_ENTRY') : context.getPrefix(activity),
          icon: 'external-link',
          onPress: () => context.openPlaceOf(activity),
        },
        isStored(activity) && {
          title: text('CHATS.FORWARD'),
          icon: 'corner-up-right',
          onPress: () => void context.forward(activity),
        },
        tasks &&
          !tasks.isHiddenForComment(activity) && {
            title: text('CHATS.MAKE_TASK'),
            icon: 'circle-check',
            isDisabled: tasks.isDisabledForComment(activity),
            onPress: () => void tasks.convertComment(activity),
          },
        voice &&
          isStored(activity) && {
            title: text('CHATS.SAVE_RECORDING'),
            icon: 'download',
            onPress: () => void context.saveRecording(activity),
          },
      ]),
    ]
  }
  const makeMenu = () => dialogs.createDialog(MenuDialog, { items })

  const drawSystem = (activity: Activity) => {
    const details = activity.type === activityTypes.TYPE.MEETING && findDialog(scope, 'MeetingDetailsDialog')
    return (
      <p class="tavrik-chat__system ui-muted">
        <span>
          <Sentence
            pieces={scope.service('TavrikSharedActivityFormatter').tellActivity(activity, { modus: modeOf(place) })}
            draw={{ user: strong }}
          />
        </span>
        <time class="ui-meta">{format.timeLocale(writtenAt(activity))}</time>
        {details && (
          <Button kind="quiet" size="s" onPress={() => details({ activity }).open()}>
            {text('CHATS.DETAILS')}
          </Button>
        )}
      </p>
    )
  }

  const drawParent = ({ parentUUID }: Activity) => {
    const parent =
      parentUUID &&
      (messages.parentsByUuid$.getValue()[parentUUID] ??
        messages.records$.getValue().find(({ uuid }) => uuid === parentUUID))
    return (
      parent && (
        <button
          type="button"
          class="ui-bubble__quote tavrik-chat__quote"
          onClick={() => void context.show(parent.uuid)}
        >
          <b>{ChatService.getUserStringForActivity(parent)}</b>{' '}
          <span dir="auto">{ChatService.getCommentDisplayString(parent)}</span>
        </button>
      )
    )
  }

  return () => {
    const { isOwn, isSystem, isNested, showsName, showsPrefix, showsState } = row$.getValue()
    const activity = activity$.getValue()
    const failed = failed$.getValue()
    const { message, enrichments = [], deprecated_at, userDisplayname = '' } = activity
    const reactions = getGroupedReactions(activity, context.currentUserId)
    const isLarge = !isNested && isEmojiMessage(activity)
    const name = ChatService.getUserStringForActivity(activity)
    const shownText = message || (isNested && enrichments.length ? getEnrichmentSummaryDisplayString(enrichments) : '')
    const rowClasses = classes(
      'tavrik-chat-row ui-chat__row',
      isOwn ? 'tavrik-chat-row--own ui-chat__row--own' : 'tavrik-chat-row--foreign',
      isNested && 'tavrik-chat-row--nested-resource',
      isSystem && 'tavrik-chat-row--system-activity',
    )
    if (isSystem)
      return (
        <div class={rowClasses} activity-uuid={activity.uuid}>
          {drawSystem(activity)}
        </div>
      )
    return (
      <div class={rowClasses} activity-uuid={activity.uuid}>
        {(showsName || (!isOwn && showsPrefix)) && (
          <div class="ui-chat__from" data-color={colorOfPerson(userDisplayname)}>
            <bdi>{name}</bdi>
            <time class="ui-meta">{format.timeLocale(writtenAt(activity))}</time>
          </div>
        )}
        {showsPrefix && (
          <Button kind="quiet" size="s" class="tavrik-chat__prefix" onPress={() => context.openPlaceOf(activity)}>
            <span class="ui-truncate" dir="auto">
              {context.getPrefix(activity)}
            </span>
          </Button>
        )}
        <div class="tavrik-chat__line" ref={line}>
          <div class="tavrik-chat__content">
            {(shownText || deprecated_at || activity.parentUUID) && (
              <div
                class={classes(
                  'tavrik-chat-bubble ui-bubble',
                  isOwn && 'ui-bubble--own',
                  isLarge && 'ui-bubble--emoji tavrik-chat-bubble__message--emoji',
                )}
                ref={opensPlace}
              >
                {drawParent(activity)}
                {deprecated_at ? (
                  <span class="ui-muted">{text('DELETED_COMMENT_MESSAGE')}</span>
                ) : (
                  shownText && (
                    <div class="tavrik-chat__text" dir="auto" ref={actions.isEditable}>
                      <CommentText message={shownText} isOneLine={isNested} />
                    </div>
                  )
                )}
              </div>
            )}
            {enrichments.map(enrichment => (
              <ChatEnrichment key={enrichment.uuid} enrichment={enrichment} activity$={activity$} context={context} />
            ))}
          </div>
          {!failed && (
            <span class="tavrik-chat__tools">
              {!tavrikIsOnMobile && isStored(activity) && actions.canReply() && (
                <Button
                  kind="quiet"
                  size="s"
                  icon="corner-up-left"
                  label={text('ACTIVITIES.REPLY')}
                  onPress={() => state.replyTo$.setValue(activity)}
                />
              )}
              {(isStored(activity) || items().some(Boolean)) && (
                <DialogToggle opens={makeMenu}>
                  <Button kind="quiet" size="s" icon="dots" label={text('CHATS.MORE')} />
                </DialogToggle>
              )}
            </span>
          )}
        </div>
        {reactions.length > 0 && (
          <div class="ui-reactions">
            {reactions.map(({ emoji, count, currentUserReacted }) => (
              <button
                key={emoji}
                type="button"
                class="ui-reaction"
                aria-pressed={currentUserReacted}
                disabled={!actions.canReply()}
                onClick={() => toggleReaction(emoji)}
              >
                {emoji} {count > 1 && count}
              </button>
            ))}
          </div>
        )}
        {failed ? (
          <NotSent uuid={failed.uuid} store={store} class="tavrik-chat__unsent" />
        ) : (
          showsState && (
            <span class="ui-meta tavrik-chat__state">
              {format.timeLocale(writtenAt(activity))}
              {isOwn && <MessageState activity={activity} />}
            </span>
          )
        )}
      </div>
    )
  }
})
