import { createSubentries, type SubentryWrapper } from '#shared/entries/create'
import { defineEntryAction, refuseCopyingTooMany } from '../entry-action'

export default defineEntryAction('CREATE_SUBENTRIES_BULK', (work, { identifiers: { listId, uuid }, payload }) => {
  const { listElementUuid, beforeAnchorUuid } = payload
  refuseCopyingTooMany(payload.subentryWrappers.length)
  const subentryWrappers = (payload.subentryWrappers as (SubentryWrapper | null)[]).map(wrapper => ({
    entry: work.answers(wrapper?.entry),
    targetDepth: Number.isInteger(wrapper?.targetDepth) ? wrapper?.targetDepth : undefined,
  }))
  work.sight.getEntry(uuid)
  work.requireFields(listElementUuid)
  const created = createSubentries(work.step, { listId, uuid, listElementUuid, beforeAnchorUuid, subentryWrappers })
  return { parentEntry: work.show(uuid), subentries: created.subentries.map(subentry => work.show(subentry.uuid)) }
})
