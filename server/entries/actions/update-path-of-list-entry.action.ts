import { moveInTree } from '#shared/entries/move-in-tree'
import { defineEntryAction } from '../entry-action'

export default defineEntryAction('UPDATE_PATH_OF_LIST_ENTRY', (work, { identifiers, payload }) => {
  work.sight.getEntry(identifiers.uuid)
  work.requireFields(payload.elementAllId)
  moveInTree(work.step, { ...payload, ...identifiers })
  return { entries: work.changed() }
})
