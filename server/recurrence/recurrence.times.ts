import { defineTimes } from '../lists/times'
import { findChangeTime } from '../views/change-time'

export default defineTimes({
  list: ({ database, id }) => ({ recurrenceRules: findChangeTime(database, 'recurrenceRules', 'listId', id) }),
})
