import { createSubentry } from '#shared/entries/create'
import { defineEntryAction } from '../entry-action'
import { fillForSight, requireSight } from '../in-sight'

export default defineEntryAction('CREATE_SUBENTRY', (work, { identifiers: { listId, uuid }, payload, ...call }) => {
  const { listElementUuid, beforeAnchorUuid } = payload
  const subentry = fillForSight(work, call, work.answers(payload.subentry))
  work.sight.getEntry(uuid)
  work.requireFields(listElementUuid)
  const created = createSubentry(work.step, { listId, uuid, listElementUuid, beforeAnchorUuid, subentry })
  requireSight(work, created.subentry.uuid)
  return { parentEntry: work.show(uuid), subentry: work.show(created.subentry.uuid) }
})
