import { defineTimes, stampOf } from '../lists/times'
import { findAllSeen } from './automations'

export default defineTimes({
  person: call => ({
    automations: stampOf(findAllSeen(call).map(({ id, updated_at, lacksRights }) => [id, updated_at, lacksRights])),
  }),
})
