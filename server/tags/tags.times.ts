import { defineTimes } from '../lists/times'
import { findTaggingStamp } from './tags'

export default defineTimes({
  person({ database, user }) {
    // A primary tag as it was made is no news: it came with the first answer.
    const latest = database.prepare(
      'SELECT MAX(updated_at) AS time FROM userTags WHERE userId = ? AND NOT (isPrimary AND updated_at = created_at)',
    )
    return {
      userTags: (latest.get(user.id) as { time: string | null }).time ?? '',
      userTagAssignments: findTaggingStamp(database, user.id),
    }
  },
})
