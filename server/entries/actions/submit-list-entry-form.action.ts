import type { ListEntry } from '#contract/entries'
import { createEntry } from '#shared/entries/create'
import { defineEntryAction } from '../entry-action'
import { readSeen } from '../visible-list'

export default defineEntryAction(
  'SUBMIT_LIST_ENTRY_FORM',
  (work, { user, identifiers: { listId, uuid }, payload: { entry, formViewId } }) => {
    const known = work.sight.list.get(uuid)
    // Whoever got no answer sends the form again, maybe after loading the page anew: it is the same submission.
    const isRepeated = known !== undefined && (known.created_by ?? undefined) === user?.id
    if (!isRepeated) createEntry(work.step, { listId, uuid, values: work.answers(entry, { formId: formViewId }) })
    return work.show(uuid)
  },
  // Guests may read nothing of it, and know it by its uuid.
  { onRepeat: ({ identifiers, ...from }) => readSeen(from, identifiers) ?? (identifiers as ListEntry) },
)
