import { defineTimes, stampOf } from '../lists/times'
import { openInbox } from './inbox'

export default defineTimes({
  person({ database, caller, user }) {
    // One that was taken back leaves nothing but a smaller number.
    const last = database
      .prepare('SELECT MAX(updated_at) AS time, COUNT(*) AS count FROM notifications WHERE receiverId = ?')
      .get(user.id)
    // Which ones are new changes with rights too, and no time tells that.
    return { notifications: stampOf([last, openInbox({ database, caller }).readNew()]) }
  },
})
