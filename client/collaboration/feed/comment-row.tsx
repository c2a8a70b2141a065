/*
 * Draws a comment as a row of the feed: who wrote it, when and where, what it answers, its text
 * and its enrichments. makeCommentActions supplies both the menu and isEditable, the ref on the
 * text, so that the edit item of the menu starts the editor in this very row. Once deprecated_at
 * is set a short notice takes the place of the text, and the element that could be edited goes
 * with it. A comment without an id gets Unsent below it.
 */
import { component, peek, stateLink, text } from '#client/core'
import { Avatar, Button, classes, DialogToggle, faceOf, MenuDialog, tip } from '#client/ui'
import type { Activity } from '#contract/activities'
import { writtenAt } from '#shared/activities/feed'
import { activityModes } from '#shared/constants/data-model/activities'
import { ChatEnrichment } from '../chats/chat-enrichment'
import { makeCommentActions } from './comment-actions'
import { CommentText } from './comment-text'
import type { FeedRowProps } from './feed-row'
import { Unsent } from './unsent'

/** What somebody wrote: a face, a name and full-size text. Its author can change it where it stands. */
export const CommentRow = component<FeedRowProps>('tavrikActivityComment', (props, scope) => {
  const { activity$, modus$, hidesTime$, isNew$, canReply$, parent$, attachments$, onReply } = props
  const format = scope.service('FormatService')
  // modus$ and canReply$ are read once, when the row is made. No `open` is passed, as the details
  // item is not offered for comments in any case.
  const actions = makeCommentActions(scope, activity$, {
    modus: peek(modus$),
    reply: peek(canReply$) ? onReply : undefined,
  })
  const makeMenu = () => scope.service('TavrikUiDialogService').createDialog(MenuDialog, { items: actions.items })

  /** In the feed of an entry it says nothing new. */
  function drawPlace({ listShortId, listEntryShortId, listEntryDisplayString, listName }: Activity) {
    // The place is named where the feed does not already tell it. In the feed of a list, a comment
    // on an entry shows that entry and one on the list itself shows nothing; outside the feeds of
    // a list or an entry, the latter shows the name of the list.
    const mode = modus$.getValue()
    const urls = scope.service('TavrikUrlService')
    // Without listShortId neither link can be built, so the place is left out in every mode.
    if (mode === activityModes.LIST_ENTRY || !listShortId) return null
    // The entry goes before the list, as it is the narrower place. An entry without a display
    // string still gets a title that can be pressed.
    if (listEntryShortId) {
      const target = urls.getEntryState({ listShortId, entryAllId: listEntryShortId, relativeToCurrentState: true })
      return (
        <a {...stateLink(scope, target)} class="tavrik-feed__place" dir="auto">
          {listEntryDisplayString || text('LIST_ENTRIES.UNTITLED_ENTRY')}
        </a>
      )
    }
    if (mode === activityModes.LIST) return null
    return (
      <a {...stateLink(scope, urls.getListState({ listShortId }))} class="tavrik-feed__place" dir="auto">
        {listName}
      </a>
    )
  }

  return () => {
    const activity = activity$.getValue()
    const user = scope.service('TavrikActivityService').getActivityUser(activity)
    // Comes with the props and not from the activity. Without it no quote is drawn above the text.
    const parent = parent$.getValue()
    // items keeps falsy values in place of what is not allowed, so its length says nothing. A
    // deleted comment loses reply, edit and delete; with no text left to copy, the menu button can
    // go as well.
    const hasMenu = actions.items().some(Boolean)
    // The element of the text is drawn even without a message, so isEditable has a place to attach
    // when a comment consists of enrichments alone.
    return (
      <li
        class={classes('tavrik-feed__comment ui-message', isNew$.getValue() && 'tavrik-feed__row--new')}
        data-activity={activity.uuid}
      >
        <Avatar {...faceOf(user)} size="m" isDecoration />
        <div class="ui-message__head">
          <span class="ui-message__name ui-truncate" dir="auto">
            {user.displayname}
          </span>
          {!hidesTime$.getValue() && (
            <time
              class="ui-count"
              dateTime={writtenAt(activity) ?? ''}
              {...tip(format.dateLocale(writtenAt(activity)))}
            >
              {format.timeLocale(writtenAt(activity))}
            </time>
          )}
          {hasMenu && (
            <DialogToggle opens={makeMenu}>
              <Button class="tavrik-feed__more" kind="quiet" size="s" icon="dots" label={text('ACTIVITIES.MORE')} />
            </DialogToggle>
          )}
        </div>
        <div class="tavrik-feed__body">
          {drawPlace(activity)}
          {parent && (
            <p class="ui-bubble__quote ui-truncate" dir="auto">
              <b>{scope.service('TavrikActivityService').getActivityUser(parent).displayname}</b>{' '}
              {scope.service('ChatService').getCommentDisplayString(parent)}
            </p>
          )}
          {activity.deprecated_at ? (
            <p class="ui-muted">{text('DELETED_COMMENT_MESSAGE')}</p>
          ) : (
            <div class="tavrik-feed__message" dir="auto" ref={actions.isEditable}>
              {activity.message && <CommentText message={activity.message} />}
            </div>
          )}
          {activity.enrichments?.map(enrichment => (
            <ChatEnrichment
              key={enrichment.uuid}
              enrichment={enrichment}
              activity$={activity$}
              context={attachments$.getValue()}
            />
          ))}
          {activity.id === undefined && <Unsent uuid={activity.uuid} />}
        </div>
      </li>
    )
  }
})
