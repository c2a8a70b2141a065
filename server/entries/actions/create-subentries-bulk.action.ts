import { createSubentries, type SubentryWrapper } from '#shared/entries/create'
import { defineEntryAction, refuseCopyingTooMany } from '../entry-action'
import { fillForSight, requireSight } from '../in-sight'

export default defineEntryAction(
  'CREATE_SUBENTRIES_BULK',
  (work, { identifiers: { listId, uuid }, payload, ...call }) => {
    const { listElementUuid, beforeAnchorUuid } = payload
    refuseCopyingTooMany(payload.subentryWrappers.length)
    const subentryWrappers = (payload.subentryWrappers as (SubentryWrapper | null)[]).map(wrapper => ({
      entry: fillForSight(work, call, work.answers(wrapper?.entry)),
      targetDepth: Number.isInteger(wrapper?.targetDepth) ? wrapper?.targetDepth : undefined,
    }))
    work.sight.getEntry(uuid)
    work.requireFields(listElementUuid)
    const created = createSubentries(work.step, { listId, uuid, listElementUuid, beforeAnchorUuid, subentryWrappers })
    for (const subentry of created.subentries) requireSight(work, subentry.uuid)
    return { parentEntry: work.show(uuid), subentries: created.subentries.map(subentry => work.show(subentry.uuid)) }
  },
)
