/*
 * Answers what pages ask about meetings: begin, join, be present, write, end. What changes the
 * table runs inside call.write and takes its `now` as the time, while presence goes to the
 * attendance service, which keeps it in memory.
 */
import { defineRoutes } from '../routes'
import { attendance } from './attendance.service'
import { addMessage, end, endDeserted, findOngoing, getJoined, join, joinOrCreate } from './meetings'
import { findScriptUrl, getVideoService } from './video-service'

export default defineRoutes({
  'GET meetings/service': ({ runtime }) => ({ scriptUrl: findScriptUrl(runtime) }),
  'GET users/me/meetings': call => ({ meetings: findOngoing(call) }),
  async 'POST meetings'(call) {
    const joined = await call.write(({ now }) =>
      joinOrCreate({ ...call, now }, getVideoService(call.runtime), call.body),
    )
    // The uuid comes from the result, since the answer may be a meeting that was already going on.
    attendance(call.runtime).expect(joined.meeting.uuid, call.caller)
    return joined
  },
  async 'POST meetings/:meetingUuid/join'(call) {
    const joined = await call.write(({ now }) =>
      join({ ...call, now }, getVideoService(call.runtime), String(call.path.meetingUuid)),
    )
    attendance(call.runtime).expect(joined.meeting.uuid, call.caller)
    return joined
  },
  async 'PUT meetings/:meetingUuid/presence'(call) {
    const meetingUuid = String(call.path.meetingUuid)
    // getJoined throws for whoever never entered, so a stranger's 0 seconds can't end a meeting.
    const isDeserted = attendance(call.runtime).note(getJoined(call, meetingUuid), call.caller, call.body.seconds)
    // True only after a report of 0 seconds that leaves nobody counted as there.
    return isDeserted ? call.write(({ now }) => endDeserted({ ...call, now }, meetingUuid)) : null
  },
  'POST meetings/:meetingUuid/messages': call =>
    call.write(({ now }) => addMessage({ ...call, now }, String(call.path.meetingUuid), call.body.message)),
  'DELETE meetings/:meetingUuid': call => call.write(({ now }) => end({ ...call, now }, String(call.path.meetingUuid))),
})
