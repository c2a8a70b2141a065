/*
 * Takes somebody with a link into a meeting, with a single `State` deciding what is drawn. `join`
 * drives it: it loads the provider unless there is a native client, joins through the store,
 * begins to attend and then shows the meeting in the page or in the app. Every ending goes through
 * `end`, which stops attending and sets the last state, from where most messages let the user run
 * `join` again. The page component hands the uuid to the meeting service and goes home when that
 * is done.
 */
import './meetings.css'
import { component, ObservableValue, type Stop, text } from '#client/core'
import { Button, DialogContent, DialogHeader, defineDialog, Empty, type IconName, Spinner } from '#client/ui'
import type { JoinedMeeting } from '#contract/meetings'
import { TavrikError } from '#shared/errors/errors'
import { MeetingFrame } from './meeting-frame'
import { findNativeMeetings } from './native-meeting'

/**
 * Only `open` carries `joined`, since the frame draws from it; the native client gets it directly
 * in `join`.
 */
type State =
  | { at: 'loading' }
  | { at: 'open'; joined: JoinedMeeting }
  | { at: 'open-in-app' }
  | { at: 'left' }
  | { at: 'failed'; error: TavrikError }

/** What people with a link see: the meeting, or why there is none. */
export const MeetingInvitationDialog = defineDialog<{ meetingUuid: string }>(
  'MeetingInvitationDialog',
  { size: 'extra-large', isForm: false, swipeToDismiss: false, title: () => text('MEETING') },
  ({ meetingUuid$ }, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const meetings = scope.service('TavrikMeetingService')
    const state$ = ObservableValue<State>({ at: 'loading' })
    // A click beside it must not end the meeting.
    $dialog.setCloseHandler(({ reasonToClose, reject }) => {
      if (reasonToClose !== $dialog.reasonsToClose.clickOutside) reject()
    })
    const native = findNativeMeetings(scope.service('Injector'))
    if (native) scope.own(native.close)
    let stopAttending: Stop = () => {}
    // Owns a wrapper and not the function of this moment, so that what `join` puts there later is
    // what runs when the dialog ends.
    scope.own(() => stopAttending())
    // Puts an empty function back after stopping, so that a second ending, or the end of the
    // scope, doesn't stop the same attendance twice.
    function end(state: State): void {
      stopAttending()
      stopAttending = () => {}
      state$.setValue(state)
    }
    async function join(): Promise<void> {
      state$.setValue({ at: 'loading' })
      try {
        if (!native) await meetings.loadProvider()
        const joined = await store.joinMeeting({ meetingUuid: meetingUuid$.getValue() })
        // Called when the meeting is over for everybody. It counts as a failure with a key of its
        // own, for which `drawState` has a message.
        stopAttending = meetings.attendMeeting(joined.meeting, () => {
          native?.close()
          end({ at: 'failed', error: new TavrikError('MEETING_ENDED') })
        })
        // The dialog may have been closed during the requests, when the scope could stop nothing
        // yet. Without this, attending would go on with no dialog left.
        if (scope.isEnded) {
          stopAttending()
          return
        }
        // Set before the native client opens, so the message is there while the app's screen
        // starts. If opening fails, the `catch` below replaces it.
        state$.setValue(native ? { at: 'open-in-app' } : { at: 'open', joined })
        await native?.open(joined, {}, () => end({ at: 'left' }))
      } catch (error) {
        end({ at: 'failed', error: TavrikError.from(error) })
      }
    }
    void join()

    const leave = () => void $dialog.cancel()
    const drawMessage = (icon: IconName, title: string, canTry = false) => (
      <Empty icon={icon} title={title} role="alert">
        {canTry && (
          <Button kind="primary" onPress={() => void join()}>
            {text('BUTTONS.TRY_AGAIN')}
          </Button>
        )}
        <Button onPress={leave}>{text('MEETING_GO_HOME')}</Button>
      </Empty>
    )
    // Only a meeting that has ended offers no second try. `NOT_FOUND` is taken to mean that it
    // hasn't begun yet, so trying again makes sense there, as it does after leaving or after any
    // other error.
    function drawState(state: State) {
      if (state.at === 'loading') return <Spinner />
      if (state.at === 'open') return <MeetingFrame data={state.joined} onMeetingEnded={() => end({ at: 'left' })} />
      if (state.at === 'open-in-app') return drawMessage('video', text('MEETING'))
      if (state.at === 'left') return drawMessage('door-exit', text('MEETING_LEFT'), true)
      if (state.error.key === 'MEETING_ENDED') return drawMessage('calendar-check', text('MEETING_ENDED'))
      return state.error.key === 'NOT_FOUND'
        ? drawMessage('clock', text('MEETING_HAS_NOT_STARTED'), true)
        : drawMessage('alert-circle', text('MEETING_START_ERROR'), true)
    }
    return () => (
      <>
        <DialogHeader title={text('MEETING')} />
        <DialogContent class="tavrik-meeting-invitation">{drawState(state$.getValue())}</DialogContent>
      </>
    )
  },
)

/** The state behind an invitation's link: the dialog, and home behind it. */
export const MeetingInvitePage = component<{ meetingUuid: string }>(
  'tavrikMeetingInvite',
  ({ meetingUuid$ }, scope) => {
    const goHome = () => void scope.service('TavrikUrlService').goToState({ name: 'index' })
    // Goes home whether this succeeds or fails, so nobody is left on a page that draws nothing.
    void scope.service('TavrikMeetingService').joinMeetingViaInvitation(meetingUuid$.getValue()).then(goHome, goHome)
    return () => null
  },
)

declare module '#client/ui' {
  interface Dialogs {
    MeetingInvitationDialog: typeof MeetingInvitationDialog
  }
}
