import { defineRoutes } from '../routes'
import { end, findOngoing, join, joinOrCreate } from './meetings'
import { findScriptUrl, getVideoService } from './video-service'

export default defineRoutes({
  'GET meetings/service': ({ runtime }) => ({ scriptUrl: findScriptUrl(runtime) }),
  'GET users/me/meetings': call => ({ meetings: findOngoing(call) }),
  'POST meetings': call =>
    call.write(({ now }) => joinOrCreate({ ...call, now }, getVideoService(call.runtime), call.body)),
  'POST meetings/:meetingUuid/join': call =>
    call.write(({ now }) => join({ ...call, now }, getVideoService(call.runtime), String(call.path.meetingUuid))),
  'DELETE meetings/:meetingUuid': call => call.write(({ now }) => end({ ...call, now }, String(call.path.meetingUuid))),
})
