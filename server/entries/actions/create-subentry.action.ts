import { createSubentry } from '#shared/entries/create'
import { defineEntryAction } from '../entry-action'

export default defineEntryAction('CREATE_SUBENTRY', (work, { identifiers: { listId, uuid }, payload }) => {
  const { listElementUuid, beforeAnchorUuid } = payload
  const subentry = work.answers(payload.subentry)
  work.sight.getEntry(uuid)
  work.requireFields(listElementUuid)
  const created = createSubentry(work.step, { listId, uuid, listElementUuid, beforeAnchorUuid, subentry })
  return { parentEntry: work.show(uuid), subentry: work.show(created.subentry.uuid) }
})
