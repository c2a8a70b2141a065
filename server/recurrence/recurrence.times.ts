import { defineTimes } from '../lists/times'
import { findChangeTime } from '../views/change-time'

export default defineTimes({
  list({ database, id }) {
    const [rules, fields] = ['recurrenceRules', 'elements'].map(table => findChangeTime(database, table, 'listId', id))
    // Their templates leave out what stands in archived fields.
    return { recurrenceRules: rules && fields && fields > rules ? fields : (rules ?? null) }
  },
})
