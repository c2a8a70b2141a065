import { defineTimes } from '../lists/times'
import { findChangeTime } from '../views/change-time'

export default defineTimes({
  list: ({ database, id }) => ({ categorySortOrders: findChangeTime(database, 'columnOrders', 'listId', id) }),
})
