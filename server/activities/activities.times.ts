import { defineTimes } from '../lists/times'
import { readActivityTimes } from './feeds'

export default defineTimes({
  list: call => readActivityTimes(call, { listIds: [call.id] }),
  workspace: call => readActivityTimes(call, { workspaceIds: [call.id] }),
})
