import { defineTimes } from '../lists/times'
import { findChangeTime } from '../views/change-time'
import { findTaggingStamp } from './tags'

export default defineTimes({
  person: ({ database, user }) => ({
    userTags: findChangeTime(database, 'userTags', 'userId', user.id) ?? '',
    userTagAssignments: findTaggingStamp(database, user.id),
  }),
})
