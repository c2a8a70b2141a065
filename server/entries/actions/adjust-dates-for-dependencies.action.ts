import { adjustDates, doSubentriesFollow } from '#shared/entries/adjust-dates'
import { getField } from '#shared/entries/schedule'
import type { ActionCall } from '../../action'
import { defineEntryAction, listIdOf, maxEntriesPerStep, runInList, type Work } from '../entry-action'
import { heldLists } from '../held-lists'

const name = 'ADJUST_DATES_FOR_DEPENDENCIES'

function adjust(work: Work, { payload }: Pick<ActionCall<typeof name>, 'payload'>, max?: number) {
  const { list, elements, sees } = work.sight
  adjustDates(work.step, { ...payload, listId: list.listId, elements, sees, max })
  return work.changedHere()
}

export default defineEntryAction(name, (work, call) => adjust(work, call), {
  divide(call) {
    const list = heldLists(call.database).open(listIdOf(call))
    const { uuid } = getField(list.elements, call.payload.dependencyElementAllId, 'Dependencies')
    const waiting = [...list.values()].filter(entry => entry[`${uuid}_references`]?.length)
    // Others may go along with those that wait.
    const movable = waiting.length && doSubentriesFollow(call.payload.options) ? list.size : waiting.length
    const steps = Math.floor(movable / maxEntriesPerStep)
    const runSome = runInList(name, (work, callOfPart) => adjust(work, callOfPart, maxEntriesPerStep))
    return steps ? [...Array(steps).fill(runSome), runInList(name, adjust)] : []
  },
  join: changed => changed.flat(),
})
