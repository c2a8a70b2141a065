import './meetings.css'
import { type Injector, mount, Scope, ServicesContext, type Stop } from '#client/core'
import { FloatableModal } from '#client/ui'
import type { JoinedMeeting } from '#contract/meetings'
import { MeetingFrame } from './meeting-frame'
import type { MeetingOptions } from './meeting-service'

interface MeetingWindow {
  joined: JoinedMeeting
  options: MeetingOptions
  onEnd: () => void
}

/** The meeting stands above the page, and people go on working below it. */
export function openMeetingWindow(injector: Injector, { joined, options, onEnd }: MeetingWindow): Stop {
  const scope = new Scope('meeting')
  scope.offer(ServicesContext, injector)
  const host = document.createElement('div')
  document.body.append(host)
  scope.own(() => host.remove())
  mount(
    scope,
    host,
    <FloatableModal title={joined.meeting.name} onCloseButtonClicked={onEnd}>
      <MeetingFrame data={joined} meetingOptions={options} onMeetingEnded={onEnd} />
    </FloatableModal>,
  )
  return () => scope.end()
}
