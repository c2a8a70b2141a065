import { renewInbox } from '../activities/notifications'
import { defineReplicas } from './replicas'

export default defineReplicas({
  person: {
    /** With another role or restriction somebody may see fewer of them. */
    notifications: { times: ['notifications', 'accesses'], update: renewInbox },
  },
})
