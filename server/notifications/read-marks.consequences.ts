/**
 * Whoever wrote in a chat sees who has read it: a message changes when one of its notifications is read, or unread again.
 */
import { uniq } from 'es-toolkit'
import { isChatMessage } from '../activities/message-receivers'
import { changeActivity, findActivity } from '../activities/records'
import { defineConsequences } from '../consequences'

/** Of very many messages that are read at once only the last ones say so at once; the others when they are loaded. */
const maxChanged = 100

export default defineConsequences({
  record(consequence) {
    const read = consequence.changes.flatMap(({ resource, before, after }) =>
      resource === 'NOTIFICATION' && before && after?.activityId && before.isRead !== after.isRead
        ? after.activityId
        : [],
    )
    return uniq(read)
      .sort((one, other) => other - one)
      .slice(0, maxChanged)
      .flatMap(id => {
        const activity = findActivity(consequence.database, id)
        return activity && isChatMessage(activity) ? changeActivity(consequence, activity, {}) : []
      })
  },
})
