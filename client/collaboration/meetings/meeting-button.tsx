/** The one button for the meeting of a chat: begin one, join it, or leave it. */
import { component, peek, text } from '#client/core'
import { Button } from '#client/ui'
import type { List, Workspace } from '#contract/lists'
import type { Meeting } from '#contract/meetings'

interface MeetingButtonProps {
  workspace?: Workspace | null | undefined
  list?: List | null | undefined
  size?: 's' | undefined
  /** The meeting is in sight. */
  onJoined?: () => void
}

/**
 * Draws one of four things, tried in this order: leave, if the current meeting is that of the
 * chat; join, if the chat has another one going; nothing, if there is none and meetings aren't
 * supported; else a quiet button that begins one.
 */
export const MeetingButton = component<MeetingButtonProps>(
  'tavrikMeetingButton',
  ({ workspace$, list$, size$, onJoined }, scope) => {
    const meetings = scope.service('TavrikMeetingService')
    async function join(meeting: Meeting): Promise<void> {
      await meetings.joinOrCreateMeeting({ meeting })
      // That the call has resolved is not taken as proof of having joined: `onJoined` is told only
      // if the service now has this very meeting as its current one.
      if (peek(meetings.currentMeeting$)?.uuid === meeting.uuid) onJoined()
    }
    return () => {
      const workspace = workspace$.getValue()
      const list = list$.getValue()
      const size = size$.getValue()
      const meeting = meetings.findMeetingOf({ workspaceId: workspace?.id, listId: list?.id })
      const current = meetings.currentMeeting$.getValue()
      // While a meeting is still being left, the button to join is disabled and its text says why.
      const isLeaving = meetings.leavingMeeting$.getValue()
      if (meeting && current?.uuid === meeting.uuid)
        return (
          <Button size={size} icon="door-exit" onPress={() => void meetings.endCurrentMeeting()}>
            {text('BUTTONS.LEAVE')}
          </Button>
        )
      if (meeting)
        return (
          <Button size={size} icon="video" disabled={isLeaving} onPress={() => void join(meeting)}>
            {text(isLeaving ? 'LEAVING_MEETING' : 'MEETING_JOIN')}
          </Button>
        )
      // Asked only here, so support matters for beginning a meeting, but not for the buttons to
      // join or leave above.
      if (!meetings.isSupported$.getValue()) return null
      return (
        <Button
          kind="quiet"
          size={size}
          icon="video"
          label={text('CREATE_MEETING')}
          onPress={() => void meetings.joinOrCreateMeeting({ workspace, list })}
        />
      )
    }
  },
)
