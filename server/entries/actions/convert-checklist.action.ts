import { convertChecklistToSubentries } from '#shared/entries/checklists'
import { defineEntryAction, maxEntriesPerStep, refuseCopyingTooMany } from '../entry-action'

/** They become entries in one step. */
const maxItems = 2 * maxEntriesPerStep

export default defineEntryAction(
  'CONVERT_CHECKLIST_OF_LIST_ENTRY_TO_SUBENTRIES',
  (work, { identifiers: { listId, uuid }, payload }) => {
    const { checklistUuid, listElementUuid } = payload
    const entry = work.sight.getEntry(uuid)
    const { checklists } = entry
    const { items = [] } = checklists?.find(checklist => checklist.uuid === checklistUuid) ?? {}
    refuseCopyingTooMany(items.length, maxItems)
    work.requireFields(listElementUuid)
    work.step.passOnWordsOf(entry)
    convertChecklistToSubentries(work.step, { listId, uuid, checklistUuid, listElementUuid })
    return work.show(uuid)
  },
)
