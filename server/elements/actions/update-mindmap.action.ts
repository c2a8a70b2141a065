import { neededRights } from '#contract/rights'
import { typeNameOf } from '#shared/entries/rules'
import { TavrikError } from '#shared/errors/errors'
import { changeFormerMap } from '#shared/views/join-maps'
import { defineAction } from '../../action'
import { listTarget, requireRight } from '../../rights/rights'
import { changeElement, getElementFor } from '../elements'

/** To draw a map is to arrange entries, although it lies in a field. */
export default defineAction('UPDATE_MINDMAP', call => {
  const before = getElementFor(call, neededRights.UPDATE_MINDMAP, call.identifiers.listId, call.identifiers.uuid)
  // It is written as a whole: so only by those who see all entries.
  if (requireRight(call, listTarget(before.listId), 'getListEntries').entryRestrictions)
    throw new TavrikError('FORBIDDEN')
  if (typeNameOf(before) !== 'Hierarchy') throw new TavrikError('NOT_ELIGIBLE', 'This field holds no mind map')
  const mindmapData = changeFormerMap(before.elementData?.mindmapData, call.payload)
  const after = changeElement(call, before, { elementData: { ...before.elementData, mindmapData } })
  return { result: after, changes: [{ resource: 'LIST_ELEMENT', before, after }] }
})
