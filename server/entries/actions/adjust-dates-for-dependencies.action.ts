import { adjustDates } from '#shared/entries/adjust-dates'
import { defineEntryAction } from '../entry-action'

export default defineEntryAction(
  'ADJUST_DATES_FOR_DEPENDENCIES',
  (work, { payload: { dateElementAllId, dependencyElementAllId } }) => {
    const { list, elements, sees } = work.sight
    adjustDates(work.step, { listId: list.listId, elements, sees, dateElementAllId, dependencyElementAllId })
    return work.changedHere()
  },
)
