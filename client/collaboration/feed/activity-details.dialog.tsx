/*
 * Shows one activity in a dialog and offers to answer, undo, edit, copy or delete it. The actions
 * come from makeCommentActions, for changes as well as for comments, and their checks decide which
 * of the buttons are drawn. Undoing, deleting and answering run through close, which submits the
 * dialog unless the action gives false or throws. Editing happens in the text itself and submits
 * through onSaved. A change is told as a sentence by drawSentence, a comment is drawn by
 * CommentText.
 */
import './feed.css'

import { type Observable, ObservableValue, peek, stateLink, text } from '#client/core'
import { Avatar, Button, DialogContent, DialogHeader, DynamicInput, defineDialog, faceOf } from '#client/ui'
import type { Activity } from '#contract/activities'
import { isComment, writtenAt } from '#shared/activities/feed'
import type { ActivityMode } from '#shared/constants/data-model/activities'
import { Sentence, strong } from '../activities/sentence'
import { makeCommentActions } from './comment-actions'
import { CommentText } from './comment-text'
import { findCause } from './find-cause'

/**
 * The two observables are shared with the row that opens the dialog. modus is handed over as a
 * plain value, yet the dialog receives it as modus$.
 */
interface ActivityDetailsInput {
  activity$: Observable<Activity>
  hideActivityTimestamps$: Observable<boolean>
  modus: ActivityMode
}

/** One change or comment in full, with the ways to answer it and to take it back. */
export const ActivityDetailsDialog = defineDialog<ActivityDetailsInput, null>(
  'ActivityDetailsDialog',
  { size: 'medium', isForm: false, submitOnEnter: false },
  ({ activity$, hideActivityTimestamps$, modus$ }, scope, $dialog) => {
    const actions = makeCommentActions(scope, activity$, {
      modus: peek(modus$),
      // Does nothing, but has to be there: without a callback canReply gives false and the input
      // for the answer would not be drawn.
      reply: () => {},
      // An edit in place does not pass through close, so it submits the dialog from here.
      onSaved: () => $dialog.submit(),
    })
    const service = scope.service('TavrikActivityService')
    const { userUsername } = peek(activity$)
    const message$ = ObservableValue(!service.isOwn(peek(activity$)) && userUsername ? `@${userUsername} ` : '')
    const hasMessage = () => message$.getValue().trim() !== '' && message$.getValue() !== `@${userUsername} `

    /** The dialog closes when it is done; what failed leaves it as it is. */
    async function close(act: () => Promise<unknown>): Promise<void> {
      // Compared strictly with false, since reply resolves to undefined and still has to close the
      // dialog. A cancelled deletion and a failed undo give false; a rejection does not get as far
      // as submit.
      if ((await act()) !== false) await $dialog.submit()
    }
    const reply = () =>
      close(async () => {
        await service.replyToActivity(peek(message$).trim(), peek(activity$))
        // Emptied after the answer went out, so that a failed one keeps its text for another try.
        message$.setValue('')
      })

    // Looked up once, when the dialog is made. Without a result there is no button for the
    // automation.
    const showAutomation = findCause(scope, peek(activity$))

    // Takes the same options as write in makeActivityActions. Change them together, or the copied
    // text tells something else than the dialog.
    function drawSentence(activity: Activity) {
      const pieces = scope.service('TavrikSharedActivityFormatter').tellActivity(activity, {
        modus: modus$.getValue(),
        detailed: true,
        shortenStrings: false,
        defaultValues: { to: text('ACTIVITIES.NOTHING') },
      })
      const { listShortId, listEntryShortId } = activity
      // An entry is addressed by both short ids. If one is missing, the name is drawn without a
      // link.
      const entry = (name: string) =>
        listShortId && listEntryShortId ? (
          <a
            {...stateLink(
              scope,
              scope.service('TavrikUrlService').getEntryState({ listShortId, entryAllId: listEntryShortId }),
            )}
          >
            {name}
          </a>
        ) : (
          strong(name)
        )
      return <Sentence pieces={pieces} draw={{ user: strong, to: strong, entry }} />
    }

    return () => {
      const activity = activity$.getValue()
      // Decides more than the wording: a comment carries isEditable on its text, and one's own
      // comment gets no input for an answer, while one's own change can still be commented on.
      const isMessage = isComment(activity)
      const user = service.getActivityUser(activity)
      return (
        <>
          <DialogHeader title={text(isMessage ? 'ACTIVITIES.COMMENT' : 'ACTIVITIES.ACTIVITY')} />
          <DialogContent class="tavrik-activity-details">
            <div class="ui-message">
              <Avatar {...faceOf(user)} size="m" isDecoration />
              <div class="ui-message__head">
                <span class="ui-message__name" dir="auto">
                  {user.displayname}
                </span>
                {!hideActivityTimestamps$.getValue() && (
                  <time class="ui-count">{scope.service('FormatService').dateLocale(writtenAt(activity))}</time>
                )}
              </div>
              {isMessage ? (
                <div class="tavrik-activity-details__text" dir="auto" ref={actions.isEditable}>
                  <CommentText message={activity.message ?? ''} />
                </div>
              ) : (
                <div class="tavrik-activity-details__text">
                  <p>{drawSentence(activity)}</p>
                </div>
              )}
            </div>
            <div class="tavrik-activity-details__tools">
              {actions.canUndo() && (
                <Button icon="arrow-back-up" onPress={() => close(actions.undo)}>
                  {text('ACTIVITIES.UNDO_CHANGE')}
                </Button>
              )}
              {actions.canEdit() && (
                <Button kind="quiet" icon="pencil" onPress={actions.edit}>
                  {text('ACTIVITIES.EDIT')}
                </Button>
              )}
              <Button kind="quiet" icon="copy" onPress={actions.copy}>
                {text('BUTTONS.COPY_TEXT')}
              </Button>
              {showAutomation && (
                <Button kind="quiet" icon="bolt" onPress={() => void showAutomation()}>
                  {text('ACTIVITIES.SHOW_AUTOMATION')}
                </Button>
              )}
              {actions.canRemove() && (
                <Button kind="quiet-danger" icon="trash" onPress={() => close(actions.remove)}>
                  {text('BUTTONS.DELETE')}
                </Button>
              )}
            </div>
            {actions.canReply() && !(isMessage && service.isOwn(activity)) && (
              <div class="tavrik-activity-details__reply">
                <DynamicInput
                  value$={message$}
                  storageKey={`tavrik-reply--${activity.uuid}`}
                  label={text(isMessage ? 'ACTIVITIES.REPLY_TO_COMMENT' : 'ACTIVITIES.COMMENT_ON_ACTIVITY')}
                  placeholder={text(isMessage ? 'ACTIVITIES.REPLY_TO_COMMENT' : 'ACTIVITIES.COMMENT_ON_ACTIVITY')}
                />
                <Button kind="primary" disabled={!hasMessage()} onPress={reply}>
                  {text('ACTIVITIES.SEND')}
                </Button>
              </div>
            )}
          </DialogContent>
        </>
      )
    }
  },
)

/**
 * The key has to match the name given to defineDialog, as ChangeRow creates the dialog by that
 * string.
 */
declare module '#client/ui' {
  interface Dialogs {
    ActivityDetailsDialog: typeof ActivityDetailsDialog
  }
}
