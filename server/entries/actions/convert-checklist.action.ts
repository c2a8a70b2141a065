import { convertChecklistToSubentries } from '#shared/entries/checklists'
import { defineEntryAction, refuseCopyingTooMany } from '../entry-action'

export default defineEntryAction(
  'CONVERT_CHECKLIST_OF_LIST_ENTRY_TO_SUBENTRIES',
  (work, { identifiers: { listId, uuid }, payload }) => {
    const { checklistUuid, listElementUuid } = payload
    work.refuseFillingIn()
    const { checklists } = work.sight.getEntry(uuid)
    refuseCopyingTooMany(checklists?.find(checklist => checklist.uuid === checklistUuid)?.items.length ?? 0)
    work.requireFields(listElementUuid)
    convertChecklistToSubentries(work.step, { listId, uuid, checklistUuid, listElementUuid })
    return work.show(uuid)
  },
)
