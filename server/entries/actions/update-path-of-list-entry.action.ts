import { moveInTree } from '#shared/entries/move-in-tree'
import { defineEntryAction } from '../entry-action'

export default defineEntryAction('UPDATE_PATH_OF_LIST_ENTRY', (work, { identifiers, payload }) => {
  const { deprecated_at } = work.sight.getEntry(identifiers.uuid)
  work.requireFields(payload.elementAllId)
  // Somebody has archived it meanwhile. That is no reason to hold back what the user did afterwards.
  if (deprecated_at) return { entries: [] }
  moveInTree(work.step, { ...payload, ...identifiers })
  return { entries: work.changed() }
})
