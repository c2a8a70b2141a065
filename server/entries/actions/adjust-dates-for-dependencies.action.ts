import { adjustDates } from '../adjust-dates'
import { defineEntryAction } from '../entry-action'

export default defineEntryAction(
  'ADJUST_DATES_FOR_DEPENDENCIES',
  'updateListEntries',
  (work, { payload: { dateElementAllId, dependencyElementAllId } }) => {
    adjustDates(work, dateElementAllId, dependencyElementAllId)
    return work.changedHere()
  },
)
